/*
 * Turns a flat list of report rows into an article: the title, a definition list for the header,
 * then one block for each content row. The row writers make the text, and SHAPES picks the element
 * by the row's type. Since the rows aren't nested, the hierarchy shows only in the indent and the
 * heading levels.
 */
import { observer } from 'mobx-react-lite'
import { type CSSProperties, createElement, type ReactNode } from 'react'
import type { SrContentRow, SrHeaderRow } from 'src/imaging/dicom-sr-flattener'
import { writeHeader, writeRow } from 'src/imaging/report-lines'
import { useSession } from '../../contexts'
import styles from './DicomSrContent.module.css'

type Props = { documentType: string; header: SrHeaderRow[]; content: SrContentRow[]; fontScale?: number }

const INDENT_PX = 16
/** The document's own title is the second one of the page. */
const TITLE_LEVEL = 2

/** The others are plain texts. */
const SHAPES: Partial<Record<SrContentRow['type'], (text: string, row: SrContentRow) => ReactNode>> = {
  // Level 1 becomes h3, below the title's h2. Level 4 gives h6, and so does anything deeper, as
  // HTML has no h7; `data-level` keeps the real level.
  container: (text, { level = 1 }) =>
    createElement(`h${Math.min(TITLE_LEVEL + level, 6)}`, { 'data-level': level }, text),
  conceptName: text => <b>{text}</b>,
  section: text => <b>{text}</b>,
  label: text => <b>{text}</b>,
  bold: text => <b>{text}</b>,
  blank: () => <div className={styles.blank} />,
  // An empty text is returned as it is, so no empty span is drawn.
  observation: text => text && <span className={styles.observation}>{text}</span>,
}

/** A structured report as a readable document. */
export const DicomSrContent = observer(function DicomSrContent({
  documentType,
  header,
  content,
  fontScale = 1,
}: Props) {
  // Read once and handed to both writers, so header and content write their times alike.
  const use24Hours = useSession().userSettingsStore.oUse24HourTime
  return (
    <article className={styles.report} style={{ '--sr-font-scale': fontScale } as CSSProperties}>
      {documentType && createElement(`h${TITLE_LEVEL}`, null, documentType)}
      {header.length > 0 && (
        <dl>
          {header.map(row => (
            <div key={row.key}>
              <dt>{row.label}</dt>
              <dd>{writeHeader(row, use24Hours)}</dd>
            </div>
          ))}
        </dl>
      )}
      {content.map((row, i) => {
        const text = writeRow(row, use24Hours)
        // Depths 0 and 1 both start at the margin; depth 3 is moved in by (3 - 1) * 16 = 32
        // pixels.
        return (
          <div key={i} dir="auto" style={{ marginInlineStart: Math.max(0, row.depth - 1) * INDENT_PX }}>
            {SHAPES[row.type]?.(text, row) ?? text}
          </div>
        )
      })}
    </article>
  )
})
