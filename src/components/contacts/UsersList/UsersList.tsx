/*
 * Draws a scrolling list of contacts, optionally with initials between them, and keeps only the
 * rows near the view in the page. Items become rows through buildRows; useOrder and the measured
 * row height feed the virtualizer, whose visible items are then drawn at absolute offsets. The
 * same virtualizer serves useHeldPlace, the keyboard handling and the check whether the end is in
 * view. Each contact is drawn by UserRow inside a guard, so one that fails does not take the list
 * with it.
 */
import { useVirtualizer } from '@tanstack/react-virtual'
import { observer } from 'mobx-react-lite'
import {
  type DragEvent,
  type ReactNode,
  useCallback,
  useEffect,
  useEffectEvent,
  useLayoutEffect,
  useMemo,
  useRef,
} from 'react'
import type { TimeZone } from 'src/core/time/time-zones'
import type { ShortContact } from 'src/storage/records'
import { getContactFullName } from 'src/stores/contacts/contact-names'
import { ContactEventPreview } from '../ContactEventPreview/ContactEventPreview'
import { ContactItem } from '../ContactItem/ContactItem'
import type { ContactItemConfig } from '../ContactItem/contact-item'
import { getAccountTypeIcon } from '../../UI/Avatar/account-type-icon'
import { classNames } from '../../UI/class-names'
import { Guard } from '../../UI/Guard/Guard'
import { RowGuard } from '../../UI/Guard/RowGuard'
import { Icon } from '../../UI/Icon/Icon'
import { PopupActions } from '../../UI/PopupActions/PopupActions'
import { useTranslation } from '../../UI/use-translation'
import { useHeldPlace } from '../../use-held-place'
import { buildRows, getRowKey, useOrder } from './rows'
import { useListKeys } from './use-list-keys'
import { useRowHeight } from './use-row-height'
import styles from './UsersList.module.css'

/** At the usual text size. */
const CONTACT_HEIGHT = 64
/**
 * Used as it stands, while the height of contact rows is measured.
 */
const LETTER_HEIGHT = 28
/** Rows drawn beyond each edge of what is seen. */
const OVERSCAN = 2

/**
 * What the list hands on unchanged to each contact row.
 */
type RowOptions = {
  /** Several can be chosen: a click ticks. */
  interactionMode?: boolean
  /**
   * Not called in `interactionMode`, where a click on the row selects instead.
   */
  onItemClick?: (contact: ShortContact) => void
  /**
   * Called from the avatar, and in `interactionMode` from the whole row; never for a deleted
   * contact.
   */
  onItemSelect?: (contact: ShortContact) => void
  /** What the row's menu holds. */
  renderItemActions?: (contact: ShortContact) => ReactNode
  config?: ContactItemConfig
  use24HourTime?: boolean
  timezone?: TimeZone
}

type UsersListProps = RowOptions & {
  /**
   * With no items nothing is drawn, not even the scroller.
   */
  items: readonly ShortContact[]
  /** Ticked. */
  selectedIds?: readonly string[]
  /**
   * Marks the row as active. It is also where Tab first leads, until another row takes the focus.
   */
  activeId?: string | null
  /** The items are in the order of their names: initials stand between them. */
  sortByName?: boolean
  /** Rows can be dragged. */
  onItemDragStart?: (event: DragEvent<HTMLElement>, contact: ShortContact) => void
  /** Fetches more; a failure is the caller's to report. */
  onReachEnd?: () => unknown
  lastNameIsFirst?: boolean
  /** Opens the first contact, or leads to it. */
  first?: 'open' | 'focus' | null
  /**
   * Runs just before the first contact is clicked or focused. The list keeps no note of having
   * done so: while `first` stays set, a later render does it again, so the caller should clear it
   * here.
   */
  onFirstTaken?: () => void
  className?: string
}

/** Any number of contacts; it scrolls by itself and draws only the rows in view. */
export const UsersList = observer(function UsersList(props: UsersListProps) {
  const { items, selectedIds, activeId, sortByName, lastNameIsFirst, onReachEnd, className, ...others } = props
  // What is left in `options` is spread into each row, so a new prop that concerns only the list
  // has to be picked out here or above.
  const { onItemDragStart, first, onFirstTaken, ...options } = others
  const scroller = useRef<HTMLDivElement>(null)
  const rows = useMemo(
    () => buildRows(items, sortByName ? contact => getContactFullName(contact, false, lastNameIsFirst) : undefined),
    [items, sortByName, lastNameIsFirst],
  )
  // A set, so that each drawn row finds its tick without a search through the ids; undefined gives
  // an empty set.
  const selected = useMemo(() => new Set(selectedIds), [selectedIds])

  // `sample` is the ref for the hidden element below that is measured. Until it has a height,
  // contacts count as 64.
  const [sample, contactHeight] = useRowHeight(CONTACT_HEIGHT)
  // Keeps its identity while the keys stay the same, so it serves for places only; what a row
  // shows is read from `rows`.
  const order = useOrder(rows)
  // While it stays the same, the places of the rows needn't be computed again with each frame.
  const getItemKey = useCallback(
    (index: number) => getRowKey(order[index], index),
    // oxlint-disable-next-line react/exhaustive-deps -- with another height the places are others
    [order, contactHeight],
  )
  const virtualizer = useVirtualizer({
    count: rows.length,
    getScrollElement: () => scroller.current,
    // With an initial followed by two contacts at 64, the rows start at 0, 28 and 92, and the
    // total height is 156.
    estimateSize: index => (typeof order[index] === 'string' ? LETTER_HEIGHT : contactHeight),
    getItemKey,
    overscan: OVERSCAN,
  })
  useHeldPlace(virtualizer, order)
  const { stopIndex, handleFocus, handleKeyDown } = useListKeys(virtualizer, rows, activeId)

  const shown = virtualizer.getVirtualItems()
  // The extra rows count too: of 100 contacts, the last is drawn as soon as the one at index 97 is
  // in view. An empty list has no last row and gives false.
  const isEndShown = shown.at(-1)?.index === rows.length - 1
  // An effect event calls the newest `onReachEnd` without making it a dependency. Being async, it
  // turns even a synchronous throw into a rejection, which the effect swallows.
  const reachEnd = useEffectEvent(async () => onReachEnd?.())
  // Asks when the end comes into view, and again when the number of rows changes while it is still
  // there, as after a short page. A failed fetch changes neither, so it is not repeated until the
  // end has left the view and come back.
  useEffect(() => {
    if (isEndShown) reachEnd().catch(() => undefined)
  }, [isEndShown, rows.length])

  // It is drawn once the list knows its height, and stands at its beginning.
  useLayoutEffect(() => {
    // There is no dependency list: the effect tries after each render until a row with a button is
    // there.
    if (!first || !scroller.current) return
    // Further down, the first row drawn is not the first of the list. Scrolling to the top leads
    // to another render, which comes past this check.
    if (virtualizer.scrollOffset) {
      scroller.current.scrollTop = 0
      return
    }
    // Rows with an initial hold no button, so the query passes over them.
    const contact = scroller.current.querySelector<HTMLElement>('[data-row] button')
    if (!contact) return
    onFirstTaken?.()
    if (first === 'open') contact.click()
    else contact.focus()
  })

  // Stands after the hooks, which React needs in the same order in each render, with items or
  // without.
  if (!items.length) return null
  return (
    <div
      ref={scroller}
      className={classNames(styles.scroller, className)}
      onFocus={handleFocus}
      onKeyDown={handleKeyDown}
    >
      <div ref={sample} className={styles.sample} />
      <div role="list" className={styles.rows} style={{ height: virtualizer.getTotalSize() }}>
        {shown.map(({ index, key, start, size }) => {
          // From `rows`, not `order`: the older list may hold earlier versions of the same
          // contacts.
          const row = rows[index]
          const contact = typeof row === 'string' ? undefined : row
          return (
            <div
              key={key}
              role="listitem"
              data-row={index}
              className={styles.row}
              style={{ height: size, transform: `translateY(${start}px)` }}
              draggable={Boolean(contact && onItemDragStart)}
              onDragStart={contact && onItemDragStart && (event => onItemDragStart(event, contact))}
            >
              {contact ? (
                <RowGuard>
                  <UserRow
                    {...options}
                    contact={contact}
                    isTabStop={index === stopIndex}
                    active={contact.id === activeId}
                    checked={selected.has(contact.id)}
                  />
                </RowGuard>
              ) : (
                <div className={styles.letter}>{row as string}</div>
              )}
            </div>
          )
        })}
      </div>
    </div>
  )
})

type UserRowProps = RowOptions & { contact: ShortContact; isTabStop: boolean; active: boolean; checked: boolean }

/**
 * An observer of its own, so that a change in an observable it reads redraws this row and not the
 * whole list.
 */
const UserRow = observer(function UserRow(props: UserRowProps) {
  const { contact, active, checked, interactionMode, onItemClick, onItemSelect, renderItemActions } = props
  const t = useTranslation()
  // Undefined for a deleted contact, which in `interactionMode` leaves its row without a checkmark
  // and without a click.
  const select = onItemSelect && !contact.deleted ? () => onItemSelect(contact) : undefined
  const open = onItemClick && (() => onItemClick(contact))
  // A contact without statuses gives undefined for both, and no preview is drawn.
  const { lastEvent, updatedAt } = contact.statuses ?? {}
  return (
    <ContactItem
      contactData={contact}
      config={{ ...props.config, showCheckmark: Boolean(interactionMode && select) }}
      active={active}
      checked={checked}
      tabIndex={props.isTabStop ? 0 : -1}
      onClick={interactionMode ? select : open}
      onAvatarClick={select}
      centerBottomContent={
        lastEvent &&
        updatedAt && (
          <Guard instead={null}>
            <ContactEventPreview
              event={lastEvent}
              updatedAt={updatedAt}
              use24HourTime={props.use24HourTime}
              timezone={props.timezone}
            />
          </Guard>
        )
      }
      rightContent={
        renderItemActions && (
          <PopupActions
            className={classNames(styles.actions, (active || checked) && styles.shown)}
            renderOpener={(isOpen, toggle) => (
              <button
                type="button"
                tabIndex={-1}
                aria-label={t('buttons.more_options')}
                aria-haspopup="menu"
                aria-expanded={isOpen}
                className={styles.opener}
                onClick={toggle}
              >
                <Icon name={getAccountTypeIcon(contact.accountType, contact.gender)} size={16} />
                <Icon name="dots" size={16} />
              </button>
            )}
          >
            {() => renderItemActions(contact)}
          </PopupActions>
        )
      }
    />
  )
})
