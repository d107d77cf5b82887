import { useTable } from '@tanstack/react-table'
import { observer } from 'mobx-react-lite'
import { type CSSProperties, useEffect, useMemo, useRef, useState } from 'react'
import type { QidoEntity } from '../../search/qido-entity'
import { t } from '../../texts'
import { hasKeyboard } from '../kit/first-field'
import { Tick } from '../kit/Tick'
import { useQidoRoot } from '../qido-root-context'
import { GRID_COLUMNS, type QidoGridField, restoreOrder } from './grid-columns'
import { COLUMN_DEFINITIONS, GRID_FEATURES } from './grid-table'
import { GridNotice } from './GridNotice'
import { HeaderCell } from './HeaderCell'
import { RowPresses } from './row-presses'
import styles from './StudyGrid.module.css'
import { StudyPager } from './StudyPager'
import { StudyRow } from './StudyRow'
import { useColumnMove } from './use-column-move'
import { useColumnResize } from './use-column-resize'

const isSamePatient = (study: QidoEntity, above?: QidoEntity) =>
  study.patientLastFirstName === above?.patientLastFirstName && study.patientId === above.patientId

/** On a phone each column is as wide as its longest text; a letter takes about half of its height. */
const getSlimWidth = (studies: readonly QidoEntity[], field: QidoGridField) => {
  const { isNamed, titleKey } = GRID_COLUMNS[field]
  const longest = Math.max(2, ...studies.map(study => study[field].length))
  return `${(isNamed ? t(titleKey).length : 0) * 0.5 + Math.min(longest, 60) * 0.52 + 2}em`
}

export const StudyGrid = observer(function StudyGrid() {
  const { qidoStore, settingsStore } = useQidoRoot()
  const { oEntities, oBusy, oActionId, oOutcome, oSelectedStudyInstanceUids } = qidoStore
  const { oDicomGridFieldsOrder, setDicomGridFieldsOrder } = settingsStore
  const area = useRef<HTMLDivElement>(null)
  const head = useRef<HTMLTableRowElement>(null)
  const [isAside, setAside] = useState(false)
  const [presses] = useState(() => new RowPresses(qidoStore))

  const order = useMemo(() => restoreOrder(oDicomGridFieldsOrder), [oDicomGridFieldsOrder])
  const table = useTable({
    features: GRID_FEATURES,
    columns: COLUMN_DEFINITIONS,
    data: oEntities as QidoEntity[],
    getRowId: study => study.studyInstanceUid,
    state: { columnOrder: order },
    onColumnOrderChange: update => setDicomGridFieldsOrder(typeof update === 'function' ? update(order) : update),
    enableMultiSort: false,
  })
  const sizes = table.state.columnSizing
  const studies = table.getRowModel().rows.map(({ original }) => original)
  presses.shown = studies.map(({ studyInstanceUid }) => studyInstanceUid)

  const { move, startMove } = useColumnMove(head, table.setColumnOrder)
  const { resized, startResize } = useColumnResize(area, (field, width) =>
    table.setColumnSizing(known => ({ ...known, [field]: width })),
  )

  // Other rows are read from their beginning. On a low phone they take the place of the form; elsewhere it never moves.
  useEffect(() => {
    if (!area.current || !oActionId) return
    area.current.scrollTop = 0
    const page = area.current.closest('main')
    if (page && qidoStore.oBusy && !hasKeyboard()) page.scrollTop = page.scrollHeight
  }, [oActionId, qidoStore])

  const chosenCount = presses.shown.filter(uid => oSelectedStudyInstanceUids[uid]).length
  const isAllChosen = chosenCount > 0 && chosenCount === studies.length
  const getWidths = (place: 0 | 1) =>
    order.map(field => (sizes[field] ? `${sizes[field]}px` : `${GRID_COLUMNS[field].widths[place] / 16}rem`)).join(' ')
  const widths = {
    '--wide': getWidths(0),
    '--tight': getWidths(1),
    '--slim': order
      .slice(1)
      .map(field => getSlimWidth(studies, field))
      .join(' '),
  } as CSSProperties

  const dropIndex = move ? move.order.indexOf(move.field) : -1
  const getDrop = (field: string) => {
    if (move?.order[dropIndex + 1] === field) return 'before'
    return move && dropIndex === order.length - 1 && move.order[dropIndex - 1] === field ? 'after' : undefined
  }

  return (
    <section className={styles.grid} data-busy={oBusy || undefined} data-aside={isAside || undefined} style={widths}>
      <div
        ref={area}
        className={styles.area}
        onScroll={({ currentTarget }) => setAside(currentTarget.scrollLeft !== 0)}
      >
        <table role="table" aria-busy={oBusy}>
          <thead role="rowgroup">
            <tr role="row" ref={head}>
              <td role="cell" />
              <td role="cell">
                <Tick
                  aria-label={t('controls.select_all')}
                  checked={isAllChosen}
                  isPartial={chosenCount > 0 && !isAllChosen}
                  disabled={!studies.length}
                  onChange={({ target }) => presses.tickAll(target.checked)}
                />
              </td>
              {order.map(field => (
                <HeaderCell
                  key={field}
                  table={table}
                  field={field}
                  drop={getDrop(field)}
                  isMoved={move?.field === field}
                  isResized={resized === field}
                  onMoveStart={startMove}
                  onResizeStart={startResize}
                />
              ))}
            </tr>
          </thead>
          {/* What is shown during a search belongs to the last one. */}
          <tbody role="rowgroup" inert={oBusy}>
            {studies.map((study, index) => (
              <StudyRow
                key={study.studyInstanceUid}
                study={study}
                order={order}
                isSamePatient={isSamePatient(study, studies[index - 1])}
                presses={presses}
              />
            ))}
          </tbody>
        </table>
        {/* Always there: an open filter hears presses on what was there before it, and closes. */}
        <div className={styles.notice}>
          <GridNotice outcome={oOutcome} isBusy={oBusy} hiddenCount={studies.length ? 0 : oEntities.length} />
        </div>
      </div>
      {move && (
        <span className={styles.carried} style={{ left: move.x + 12, top: move.y - 18 }}>
          {t(GRID_COLUMNS[move.field as QidoGridField].titleKey)}
        </span>
      )}
      <StudyPager hiddenCount={oEntities.length - studies.length} onShowHidden={() => table.resetColumnFilters(true)} />
    </section>
  )
})
