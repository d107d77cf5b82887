import type { CSSProperties, ReactNode, TouchEventHandler } from 'react'
import { classNames } from '../../UI/class-names'
import { hasContent } from '../../UI/has-content'
import styles from './ListItem.module.css'

type ListItemProps = {
  leftContent?: ReactNode
  centerTopContent?: ReactNode
  centerMiddleContent?: ReactNode
  centerBottomContent?: ReactNode
  rightContent?: ReactNode
  onClick?: () => void
  /** What the row is called for screen readers, where it can be pressed. */
  label?: string
  /** The row that is open; a ticked or not ticked one of a choice. */
  active?: boolean
  pressed?: boolean
  /** -1 where arrow keys lead to the row. */
  tabIndex?: number
  onMouseEnter?: () => void
  onMouseLeave?: () => void
  onTouchStart?: TouchEventHandler
  onTouchMove?: TouchEventHandler
  onTouchEnd?: TouchEventHandler
  style?: CSSProperties
  className?: string
}

/** A row of a list: a picture, up to three lines, and what belongs to the row at its right end. */
// oxlint-disable-next-line mobx/missing-observer -- reads no store
export function ListItem(props: ListItemProps) {
  const { leftContent, rightContent, onClick } = props
  return (
    <div
      className={classNames(styles.item, onClick && styles.clickable, props.active && styles.active, props.className)}
      style={props.style}
      onClick={onClick}
      onMouseEnter={props.onMouseEnter}
      onMouseLeave={props.onMouseLeave}
      onTouchStart={props.onTouchStart}
      onTouchMove={props.onTouchMove}
      onTouchEnd={props.onTouchEnd}
    >
      {/* For the keyboard: it lies below everything, and its press reaches the row. */}
      {onClick && (
        <button
          type="button"
          className={styles.press}
          aria-label={props.label}
          aria-current={props.active || undefined}
          aria-pressed={props.pressed}
          tabIndex={props.tabIndex}
        />
      )}
      {leftContent}
      <div className={styles.center}>
        {props.centerTopContent}
        {props.centerMiddleContent}
        {props.centerBottomContent}
      </div>
      {hasContent(rightContent) && <div className={styles.right}>{rightContent}</div>}
    </div>
  )
}
