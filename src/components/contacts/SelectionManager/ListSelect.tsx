import { observer } from 'mobx-react-lite'
import { ListType } from 'src/core/record-enums'
import { LIST_TYPE_CONFIG, LIST_TYPES } from 'src/stores/selection/participants'
import { useSession } from '../../contexts'
import { ActionButton } from '../../UI/ActionButton/ActionButton'
import { Checkbox } from '../../UI/Checkbox/Checkbox'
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
  const count = lists[listType].length
  return (
    <PopupActions
      className={styles.list}
      renderOpener={(isOpen, toggle) => (
        <button type="button" aria-expanded={isOpen} onClick={toggle}>
          {t(LIST_TYPE_CONFIG[listType].label)}
          {!oSingleMode && count > 0 && <Indicator>{formatBadgeCount(count)}</Indicator>}
          <Icon name="arrowDown" size={16} />
        </button>
      )}
    >
      {close =>
        LIST_TYPES.map(type => {
          const { label, icon } = LIST_TYPE_CONFIG[type]
          const text = `${t(label)} ${lists[type].length}`
          return type === ListType.To ? (
            <ActionButton
              key={type}
              icon={icon}
              onClick={() => {
                setActiveListType(type)
                close()
              }}
            >
              {text}
            </ActionButton>
          ) : (
            <Checkbox
              key={type}
              name={`list-${type}`}
              className={styles.choice}
              icon={icon}
              iconClassName={styles.dimmed}
              label={text}
              labelFirst
              value={userSettingsStore.oSelectedListTypes.includes(type)}
              onChange={() => toggleSelectedListType(type)}
            />
          )
        })
      }
    </PopupActions>
  )
})
