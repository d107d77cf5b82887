import { observer } from 'mobx-react-lite'
import { type CSSProperties, createElement, type ReactNode } from 'react'
import { formatDateTime } from 'src/core/formatters'
import type { SrContentRow, SrHeaderRow } from 'src/imaging/dicom-sr-flattener'
import type { SrTemporalValue } from 'src/imaging/dicom-times'
import type { SrCodedEntry } from 'src/imaging/sr-document'
import { useSession } from '../../contexts'
import styles from './DicomSrContent.module.css'

type Props = { documentType: string; header: SrHeaderRow[]; content: SrContentRow[]; fontScale?: number }

const INDENT_PX = 16
/** The document's own title is the second one of the page. */
const TITLE_LEVEL = 2

const showCode = (code: SrCodedEntry | null | undefined) => code?.meaning || code?.value

/** A structured report as a readable document. */
export const DicomSrContent = observer(function DicomSrContent({
  documentType,
  header,
  content,
  fontScale = 1,
}: Props) {
  const use24Hours = useSession().userSettingsStore.oUse24HourTime
  const showTemporal = ({ timestamp, showTime }: SrTemporalValue) =>
    formatDateTime({ timestamp, date: true, monthInNumber: true, time: showTime, seconds: true, use24Hours })
  return (
    <article className={styles.report} style={{ '--sr-font-scale': fontScale } as CSSProperties}>
      {documentType && createElement(`h${TITLE_LEVEL}`, null, documentType)}
      {header.length > 0 && (
        <dl>
          {header.map(({ key, label, text, temporal }) => (
            <div key={key}>
              <dt>{label}</dt>
              <dd>
                {temporal && showTemporal(temporal)}
                {text}
              </dd>
            </div>
          ))}
        </dl>
      )}
      {content.map((row, i) => (
        <div key={i} dir="auto" style={{ marginInlineStart: Math.max(0, row.depth - 1) * INDENT_PX }}>
          {showRow(row)}
        </div>
      ))}
    </article>
  )

  function showRow(row: SrContentRow): ReactNode {
    const { type, text, level = 1, temporal, numeric, unit, qualifier } = row
    switch (type) {
      case 'container':
        return createElement(`h${Math.min(TITLE_LEVEL + level, 6)}`, { 'data-level': level }, text)
      case 'conceptName':
        return <b>{text}:</b>
      case 'section':
      case 'label':
      case 'bold':
        return <b>{text}</b>
      case 'blank':
        return <div className={styles.blank} />
      case 'num':
        return [showCode(qualifier), numeric, showCode(unit)].filter(Boolean).join(' ')
      case 'date':
      case 'datetime':
        return temporal && showTemporal(temporal)
      case 'time':
        return temporal
          ? formatDateTime({ timestamp: temporal.timestamp, time: true, seconds: true, use24Hours })
          : text
      case 'observation':
        return temporal && <span className={styles.observation}>{showTemporal(temporal)}</span>
      default:
        return text
    }
  }
})
