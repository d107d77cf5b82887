/*
 * Draws the name of a list as a button and puts a menu of all the lists behind it. The button
 * speaks for its own list, while the entries of the menu are the same wherever it is opened.
 * Choosing an entry either makes that list active or toggles it, depending on the list.
 */
import { observer } from 'mobx-react-lite'
import { ListType } from 'src/core/records/record-enums'
import { LIST_TYPE_CONFIG, LIST_TYPES } from 'src/stores/selection/participants'
import { useSession } from '../../contexts'
import { ActionButton } from '../../UI/ActionButton/ActionButton'
import { Icon } from '../../UI/Icon/Icon'
import { formatBadgeCount } from '../../UI/Indicator/format-badge-count'
import { Indicator } from '../../UI/Indicator/Indicator'
import { PopupActions } from '../../UI/PopupActions/PopupActions'
import { useTranslation } from '../../UI/use-translation'
import styles from './SelectionManager.module.css'

/** The name of a list; it opens the choice of lists. */
export const ListSelect = observer(function ListSelect({ listType }: { listType: ListType }) {
  const t = useTranslation()
  const { selectionStore, userSettingsStore } = useSession()
  const { cOrderedParticipantsMap: lists, oSingleMode, setActiveListType, toggleSelectedListType } = selectionStore
  // The button leaves the count out in single mode and at zero. The menu writes it regardless: a
  // list of two ends in 2, an empty one in 0.
  const count = lists[listType].length
  return (
    <PopupActions
      className={styles.list}
      renderOpener={(isOpen, toggle) => (
        <button type="button" aria-haspopup="menu" aria-expanded={isOpen} onClick={toggle}>
          {t(LIST_TYPE_CONFIG[listType].label)}
          {!oSingleMode && count > 0 && <Indicator>{formatBadgeCount(count)}</Indicator>}
          <Icon name="arrowDown" size={16} />
        </button>
      )}
    >
      {() =>
        LIST_TYPES.map(type => {
          // The To list can't be toggled here: its entry gets undefined in place of a tick, and
          // pressing it makes the list active instead.
          const isAlwaysShown = type === ListType.To
          return (
            <ActionButton
              key={type}
              icon={LIST_TYPE_CONFIG[type].icon}
              checked={isAlwaysShown ? undefined : userSettingsStore.oSelectedListTypes.includes(type)}
              onClick={() => (isAlwaysShown ? setActiveListType(type) : toggleSelectedListType(type))}
            >
              {`${t(LIST_TYPE_CONFIG[type].label)} ${lists[type].length}`}
            </ActionButton>
          )
        })
      }
    </PopupActions>
  )
})
