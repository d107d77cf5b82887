import { observer } from 'mobx-react-lite'
import { type KeyboardEvent, type PointerEvent, useState } from 'react'
import { getReadingDirection } from 'src/core/language/reading-direction'
import { t } from '../../texts'
import { QidoIcon } from '../kit/QidoIcon'
import { ColumnMenu } from './ColumnMenu'
import { GRID_COLUMNS, isContactField, type QidoGridField } from './grid-columns'
import { compareStudies, type GridTable } from './grid-table'
import styles from './StudyGrid.module.css'
import type { ColumnFilter } from './text-filter'

type Props = {
  table: GridTable
  field: QidoGridField
  /** Where a column that is being moved would stand beside this one. */
  drop?: 'before' | 'after'
  isMoved: boolean
  isResized: boolean
  onMoveStart: (field: string, event: PointerEvent<HTMLElement>) => void
  onResizeStart: (field: string, event: PointerEvent<HTMLElement>) => void
}

export const HeaderCell = observer(function HeaderCell(props: Props) {
  const { table, field, drop, isMoved, isResized, onMoveStart, onResizeStart } = props
  const [anchor, setAnchor] = useState<HTMLElement | null>(null)
  const column = table.getColumn(field)!
  const title = t(GRID_COLUMNS[field].titleKey)
  const sorted = column.getIsSorted()
  const filter = column.getFilterValue() as ColumnFilter | undefined

  /** What a pointer does by dragging the title. */
  const moveByKey = ({ key, ctrlKey, currentTarget }: KeyboardEvent<HTMLElement>) => {
    const step = { ArrowLeft: -1, ArrowRight: 1 }[key]
    if (!ctrlKey || !step) return
    const order = table.options.state!.columnOrder!
    const place = order.indexOf(field)
    const next = place + step * getReadingDirection()
    if (!order[next]) return
    table.setColumnOrder(order.with(place, order[next]).with(next, field))
    setTimeout(() => currentTarget.focus()) // it has lost the focus on its way
  }
  return (
    <th
      role="columnheader"
      data-field={field}
      data-drop={drop}
      data-moved={isMoved || undefined}
      data-resized={isResized || undefined}
      className={isContactField(field) ? styles.person : undefined}
      aria-sort={sorted ? (sorted === 'asc' ? 'ascending' : 'descending') : undefined}
    >
      <button
        type="button"
        className={styles.sort}
        title={title}
        aria-keyshortcuts="Control+ArrowLeft Control+ArrowRight"
        onClick={() => column.toggleSorting()}
        onKeyDown={moveByKey}
        onPointerDown={event => onMoveStart(field, event)}
      >
        <span>{title}</span>
        {sorted && <QidoIcon name={sorted === 'asc' ? 'arrowUp' : 'arrowDown'} size={16} />}
      </button>
      <button
        type="button"
        className={styles.filter}
        data-active={filter !== undefined || undefined}
        aria-label={t('controls.filter', { name: title })}
        aria-expanded={anchor !== null}
        onClick={({ currentTarget }) => setAnchor(anchor ? null : currentTarget)}
      >
        <QidoIcon name="filter" size={16} />
      </button>
      <i className={styles.edge} onPointerDown={event => onResizeStart(field, event)} />
      {anchor && (
        <ColumnMenu
          field={field}
          anchor={anchor}
          filter={filter}
          values={table.options.data.toSorted((a, b) => compareStudies(field, a, b)).map(study => study[field])}
          onChange={value => column.setFilterValue(value)}
          onClose={() => setAnchor(null)}
        />
      )}
    </th>
  )
})
