/*
 * Draws one row and keeps no state: moving the pointer reports the row's position, a click reports
 * its option. The list virtualizes its rows, so each row states its own place and the full count
 * for screen readers. `isFocused` only marks the active row, as the real focus stays on the input.
 */
import type { Ref } from 'react'
import { classNames } from '../class-names'
import { Flag } from '../Flag/Flag'
import styles from './Select.module.css'
import type { SelectOption } from './search-options'

type Props = {
  ref?: Ref<HTMLDivElement>
  /**
   * Must match what `useDropdown` puts into `aria-activedescendant`: the list's id, a hyphen and
   * the row's index.
   */
  id: string
  option: SelectOption
  /**
   * Counts from 0, so 4 of 200 is announced as 5 of 200.
   */
  position: number
  total: number
  isFocused: boolean
  isSelected: boolean
  /** The last of the preferred options. */
  endsPreferred: boolean
  onPoint: (position: number) => void
  onChoose: (option: SelectOption) => void
}

/** One row of an open list. */
export function Option(props: Props) {
  const { ref, id, option, position, total, isFocused, isSelected, endsPreferred, onPoint, onChoose } = props
  return (
    <div
      ref={ref}
      id={id}
      data-index={position}
      role="option"
      aria-selected={isSelected}
      aria-posinset={position + 1}
      aria-setsize={total}
      className={classNames(
        'dropdown__option',
        styles.option,
        option.isChild && styles.child,
        isFocused && styles.focused,
        isSelected && styles.selected,
        endsPreferred && styles.preferredEnd,
      )}
      onPointerMove={() => onPoint(position)}
      onClick={() => onChoose(option)}
    >
      {option.flagCode && <Flag name={option.flagCode.toUpperCase()} />}
      <span className={styles.optionLabel}>{option.label}</span>
    </div>
  )
}
