/*
 * Draws one study as a table row: a button that opens it, a tick box, and one cell for each column
 * in the given order. Presses and drags on the row go to the shared RowPresses, which works out
 * the new selection and hands it to the store; the row then redraws from the store. Buttons in the
 * row carry a class that keeps their clicks from also counting as a press on the row.
 */
import { observer } from 'mobx-react-lite'
import type { MouseEvent, PointerEvent } from 'react'
import type { QidoEntity } from '../../search/qido-entity'
import { t } from '../../texts'
import { QidoIcon } from '../kit/QidoIcon'
import { Tick } from '../kit/Tick'
import { useQidoRoot } from '../qido-root-context'
import { GRID_COLUMNS, isContactField, type QidoGridField } from './grid-columns'
import type { RowPresses } from './row-presses'
import styles from './StudyGrid.module.css'

type Props = {
  study: QidoEntity
  order: readonly QidoGridField[]
  /** The row above is another study of the same patient. */
  isSamePatient: boolean
  /**
   * A drag starts in one row and goes on in others, so the rows need to share one object.
   */
  presses: RowPresses
}

/** Presses inside these never change what is chosen. */
const IGNORE_SELECTION_CLASS = 'ignore-selection'
/**
 * Looks from the pressed element up through its ancestors, so an icon inside a button counts as
 * the button. Labels are left out too, since the tick box reports through its own onChange.
 */
const isIgnored = ({ target }: { target: EventTarget }) =>
  (target as Element).closest(`.${IGNORE_SELECTION_CLASS}, label`) !== null

const Cell = observer(function Cell({ study, field }: { study: QidoEntity; field: QidoGridField }) {
  const { qidoStore, iframeComStore } = useQidoRoot()
  const { titleKey, isNamed } = GRID_COLUMNS[field]
  const text = study[field]
  // A study without an entry in the map, or without this field in it, gets no button to write.
  const hasAccount = isContactField(field) && qidoStore.studyInstanceUidToSuffix[study.studyInstanceUid]?.[field]
  // With chosen studies it writes to those whom they name: the button says to whom.
  const names = hasAccount ? qidoStore.getPeople(study.studyInstanceUid, field) : {}
  // The Set drops repeated names: two accounts named A and one named B give "A; B". Without an
  // account the label is false, and the button isn't drawn.
  const label = hasAccount && t('controls.write_to', { name: [...new Set(Object.values(names).flat())].join('; ') })
  // The Command key on a Mac counts as Ctrl here.
  const writeTo = ({ ctrlKey, metaKey }: MouseEvent) =>
    iframeComStore.selectContact({ userIds: Object.keys(names), ctrlKey: ctrlKey || metaKey, names })
  return (
    <td
      role="cell"
      className={isContactField(field) ? styles.person : undefined}
      data-name={isNamed && text ? t(titleKey) : undefined}
      title={text || undefined}
    >
      {label && (
        <button
          type="button"
          className={`${IGNORE_SELECTION_CLASS} ${styles.action}`}
          aria-label={label}
          title={label}
          onClick={writeTo}
        >
          <QidoIcon name="dialog" />
        </button>
      )}
      {text}
    </td>
  )
})

export const StudyRow = observer(function StudyRow({ study, order, isSamePatient, presses }: Props) {
  const { oSelectedStudyInstanceUids, openStudyInQuorl } = useQidoRoot().qidoStore
  const uid = study.studyInstanceUid
  // Taking a study out of the selection sets its entry to false in pressRow and keeps the key, so
  // a key alone doesn't mean chosen.
  const isSelected = oSelectedStudyInstanceUids[uid] === true
  // Empty parts are dropped, so a study with neither patient name nor description but with
  // modality CT is read out as "CT".
  const name = [study.patientLastFirstName, study.studyDescription || study.modality].filter(Boolean).join(', ')
  // React writes false into a data attribute as text, so data-same gets undefined to be left out
  // altogether.
  return (
    <tr
      role="row"
      aria-selected={isSelected}
      data-same={isSamePatient || undefined}
      onClick={event => !isIgnored(event) && presses.press(uid, event)}
      onPointerDown={(event: PointerEvent) => !isIgnored(event) && presses.startDrag(uid, event)}
      onPointerEnter={() => presses.dragTo(uid)}
    >
      <td role="cell">
        <button
          type="button"
          className={`${IGNORE_SELECTION_CLASS} ${styles.action}`}
          aria-label={t('controls.open_study', { name })}
          title={t('controls.open_study', { name })}
          onClick={() => void openStudyInQuorl(uid)}
        >
          <QidoIcon name="showPassActive" />
        </button>
      </td>
      <td role="cell">
        <Tick
          aria-label={t('controls.select', { name })}
          checked={isSelected}
          onChange={({ nativeEvent }) => presses.tick(uid, (nativeEvent as unknown as MouseEvent).shiftKey)}
        />
      </td>
      {order.map(field => (
        <Cell key={field} study={study} field={field} />
      ))}
    </tr>
  )
})
