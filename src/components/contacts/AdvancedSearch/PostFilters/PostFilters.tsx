/*
 * Draws the row that holds the switch for multiselection, a menu for each group of filters the
 * active scope supports, and whatever the host adds. The stored filters name the kinds that are
 * hidden, so the boxes in the menus show the reverse of the store. Choices go straight to the
 * scope's store, and the menus follow as observers.
 */
import { observer } from 'mobx-react-lite'
import type { ReactNode } from 'react'
import { POST_FILTER_GROUPS, POST_FILTERS, type PostFilter, type PostFilterGroup } from 'src/stores/search/post-filters'
import { useSearch } from '../../../contexts'
import { ActionButton } from '../../../UI/ActionButton/ActionButton'
import { ActionGroup } from '../../../UI/ActionButton/ActionGroup'
import { classNames } from '../../../UI/class-names'
import { hasContent } from '../../../UI/has-content'
import { IconButton } from '../../../UI/IconButton/IconButton'
import { ListOpener } from '../../../UI/ListOpener/ListOpener'
import { PopupActions } from '../../../UI/PopupActions/PopupActions'
import { ScrollingRow } from '../../../UI/ScrollingRow/ScrollingRow'
import { useTranslation } from '../../../UI/use-translation'
import styles from './PostFilters.module.css'

type Props = {
  /**
   * Called when the user leaves multiselection, so that the host can drop what was picked.
   */
  onDisableMultiselection?: () => void
  /** Several results can be picked. */
  multiselection?: boolean
  /** After the filters, in their row. */
  children?: ReactNode
}

/** Which kinds of results are shown, and whether several are picked. */
export const PostFilters = observer(function PostFilters(props: Props) {
  const { onDisableMultiselection, multiselection = true, children } = props
  const t = useTranslation()
  const { cActiveScope, oMultiselection, enableMultiselection, disableMultiselection } = useSearch()
  // Spread into an array of pairs, so that a scope without such filters gives an empty list that
  // can be counted and mapped alike.
  const groups = [...(cActiveScope.supportedPostFilters ?? [])]
  // With no switch, no groups and no content there would be an empty row, so nothing is drawn.
  if (!multiselection && !groups.length && !hasContent(children)) return null

  // Switching off tells the host first and then ends the mode. Without a host callback the button
  // only switches on.
  const toggleMultiselection = () => {
    if (!oMultiselection || !onDisableMultiselection) return enableMultiselection()
    onDisableMultiselection()
    disableMultiselection()
  }
  return (
    <ScrollingRow className={classNames(styles.filters, !multiselection && !groups.length && styles.text)}>
      {multiselection && (
        <IconButton
          icon="swift"
          tooltipText={t('buttons.select_several')}
          pressed={oMultiselection}
          active={oMultiselection}
          onClick={toggleMultiselection}
        />
      )}
      {groups.map(([group, sections]) => (
        <GroupMenu key={group} group={group} sections={sections} />
      ))}
      {children}
    </ScrollingRow>
  )
})

/**
 * A section becomes one block in the menu and takes its first filter as key, so sections must not
 * be empty or start with the same filter.
 */
type GroupProps = { group: PostFilterGroup; sections: readonly (readonly PostFilter[])[] }

/** A checked box means that its kind is shown. */
const GroupMenu = observer(function GroupMenu({ group, sections }: GroupProps) {
  const t = useTranslation()
  // Toggling and removing work on the scope that is active now, so another scope keeps its own
  // choice.
  const { oActivePostFilters, togglePostFilter, removePostFilters } = useSearch().cActiveScope
  const { label, allLabel } = POST_FILTER_GROUPS[group]
  const filters = sections.flat()
  // The hidden kinds of this group alone. With three filters, none hidden checks the box for all,
  // one hidden makes it mixed and leaves that one unchecked, and three hidden uncheck it.
  const active = filters.filter(filter => oActivePostFilters.includes(filter))
  // Clears this group's filters and leaves the other groups as they are. The reset of the opener
  // and the box for all both use it.
  const showAll = () => removePostFilters(filters)
  return (
    <PopupActions
      renderOpener={(isOpen, toggle) => (
        <ListOpener isOpen={isOpen} active={active.length > 0} onClick={toggle} onReset={showAll}>
          {t(label)}
        </ListOpener>
      )}
    >
      {() => (
        <>
          <ActionGroup>
            <ActionButton
              checked={active.length > 0 && active.length < filters.length ? 'mixed' : !active.length}
              onClick={showAll}
            >
              {t(allLabel)}
            </ActionButton>
          </ActionGroup>
          {sections.map(section => (
            <ActionGroup key={section[0]}>
              {section.map(filter => (
                <ActionButton key={filter} checked={!active.includes(filter)} onClick={() => togglePostFilter(filter)}>
                  {t(POST_FILTERS[filter].label)}
                </ActionButton>
              ))}
            </ActionGroup>
          ))}
        </>
      )}
    </PopupActions>
  )
})
