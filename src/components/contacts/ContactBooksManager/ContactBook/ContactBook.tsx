/*
 * Draws one contact book as a tab that can be pressed and can take a dragged contact. Dragging
 * uses the browser's own events: while an acceptable contact is over the tab it is highlighted,
 * and a drop passes the contact's id to the caller. Which book is active, and which one the Tab
 * key reaches, is decided by the caller.
 */
import { useState } from 'react'
import { ContactBookIcon } from '../../ContactBookIcon/ContactBookIcon'
import { classNames } from '../../../UI/class-names'
import { formatBadgeCount } from '../../../UI/Indicator/format-badge-count'
import { Indicator } from '../../../UI/Indicator/Indicator'
import text from '../../../UI/theme/text.module.css'
import { Tooltip } from '../../../UI/Tooltip/Tooltip'
import { acceptContact, readContactId } from '../contact-drag'
import styles from './ContactBook.module.css'

type Props = {
  /**
   * Written to `data-book`, the attribute by which the row finds its tabs for the arrow keys.
   */
  id: string
  name: string
  /**
   * None or 0 shows the first icon.
   */
  icon?: number
  active?: boolean
  /** The keyboard comes to this one of the books; arrows lead to the others. */
  isTabStop?: boolean
  /** Search results in this book. */
  counter?: number
  /**
   * Not called while the book is active.
   */
  onClick?: () => void
  /** Takes contacts that are dropped on it. */
  onContactDrop?: (contactId: string) => void
  className?: string
}

/** The tab of one contact book. */
// oxlint-disable-next-line mobx/missing-observer -- reads no store
export function ContactBook(props: Props) {
  const { id, name, icon, active, counter, onClick, onContactDrop, className } = props
  // True only while something acceptable is over the tab; without onContactDrop it stays false.
  const [isHovered, setHovered] = useState(false)
  return (
    <Tooltip text={name} className={styles.tooltip}>
      <button
        type="button"
        data-book={id}
        tabIndex={props.isTabStop ? 0 : -1}
        aria-label={counter ? `${name}, ${counter}` : name}
        aria-current={active || undefined}
        className={classNames(styles.book, active && styles.active, isHovered && styles.target, className)}
        onClick={active ? undefined : onClick}
        onDragOver={event => onContactDrop && setHovered(acceptContact(event))}
        onDragLeave={() => setHovered(false)}
        onDrop={event => {
          // A drop isn't followed by a dragleave, so the highlight has to be taken off here as
          // well.
          setHovered(false)
          // What is dropped is tested again, and its id is read only if it is accepted.
          if (acceptContact(event)) onContactDrop?.(readContactId(event))
        }}
      >
        <ContactBookIcon icon={icon} />
        <span className={classNames(styles.name, text.cut)}>{name}</span>
        {Boolean(counter) && <Indicator>{formatBadgeCount(counter!)}</Indicator>}
      </button>
    </Tooltip>
  )
}
