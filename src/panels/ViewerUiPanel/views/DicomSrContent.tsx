import { observer } from 'mobx-react-lite'
import { type CSSProperties, createElement, memo, type ReactNode, useEffect, useMemo, useRef, useState } from 'react'
import type { SrContentRow, SrHeaderRow } from 'src/imaging/reports/dicom-sr-flattener'
import { writeHeader, writeRow } from 'src/imaging/reports/report-lines'
import { useSession } from 'src/components/contexts'
import styles from './DicomSrContent.module.css'
import { LONG_TEXT_PART } from './long-text-part'

type Props = { documentType: string; header: SrHeaderRow[]; content: SrContentRow[]; fontScale?: number }

const INDENT_PX = 16
/** The document's own title is the second one of the page. */
const TITLE_LEVEL = 2

/** The others are plain texts. */
const SHAPES: Partial<Record<SrContentRow['type'], (text: string, row: SrContentRow) => ReactNode>> = {
  container: (text, { level = 1 }) =>
    createElement(`h${Math.min(TITLE_LEVEL + level, 6)}`, { 'data-level': level }, text),
  conceptName: text => <b>{text}</b>,
  section: text => <b>{text}</b>,
  label: text => <b>{text}</b>,
  bold: text => <b>{text}</b>,
  blank: () => <div className={styles.blank} />,
  observation: text => text && <span className={styles.observation}>{text}</span>,
}

/** Lines of a long report: a browser draws the parts in sight. */
const PART_SIZE = 200
/** A shorter one stays whole. */
const LONG = 5000
/** Parts that are added at a time; then the page gets its turn. */
const STEP = 10
/** Others are added when somebody gets there: a text of millions of lines would fill the memory. */
const MAX_PARTS_AHEAD = 100

/** So many letters take as long as a line. */
const LETTERS = 100

const measureRow = ({ text = '' }: SrContentRow) => 1 + text.length / LETTERS
export const countLines = (rows: readonly SrContentRow[]) => rows.reduce((lines, row) => lines + measureRow(row), 0)

function cut(rows: readonly SrContentRow[]): SrContentRow[][] {
  const parts: SrContentRow[][] = []
  let room = 0
  for (const row of rows) {
    if (room <= 0) {
      parts.push([])
      room = PART_SIZE
    }
    parts.at(-1)!.push(row)
    room -= measureRow(row)
  }
  return parts
}

type LinesProps = { rows: readonly SrContentRow[]; use24Hours: boolean }

// oxlint-disable-next-line mobx/missing-observer -- reads no store
const Lines = memo(function Lines({ rows, use24Hours }: LinesProps) {
  return rows.map((row, i) => {
    const text = writeRow(row, use24Hours)
    return (
      <div key={i} dir="auto" style={{ marginInlineStart: Math.max(0, row.depth - 1) * INDENT_PX }}>
        {SHAPES[row.type]?.(text, row) ?? text}
      </div>
    )
  })
})

// oxlint-disable-next-line mobx/missing-observer -- reads no store
function LongContent({ rows, use24Hours }: LinesProps) {
  const parts = useMemo(() => cut(rows), [rows])
  const [count, setCount] = useState(STEP)
  const end = useRef<HTMLDivElement>(null)
  useEffect(() => {
    if (count >= parts.length) return
    const add = () => setCount(count + STEP)
    if (count < MAX_PARTS_AHEAD) {
      const timer = setTimeout(add)
      return () => clearTimeout(timer)
    }
    const sight = new IntersectionObserver(entries => entries.some(({ isIntersecting }) => isIntersecting) && add())
    sight.observe(end.current!)
    return () => sight.disconnect()
  }, [count, parts])
  return (
    <>
      {parts.slice(0, count).map((part, i) => (
        <div key={i} className={styles.part} {...{ [LONG_TEXT_PART]: '' }}>
          <Lines rows={part} use24Hours={use24Hours} />
        </div>
      ))}
      {count < parts.length && <div ref={end} className={styles.blank} />}
    </>
  )
}

/** A structured report as a readable document. */
export const DicomSrContent = observer(function DicomSrContent({
  documentType,
  header,
  content,
  fontScale = 1,
}: Props) {
  const use24Hours = useSession().userSettingsStore.oUse24HourTime
  const Content = useMemo(() => (countLines(content) > LONG ? LongContent : Lines), [content])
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
      <Content rows={content} use24Hours={use24Hours} />
    </article>
  )
})
