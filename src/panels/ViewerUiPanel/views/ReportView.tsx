import { observer } from 'mobx-react-lite'
import { useEffect, useMemo, useRef, useState } from 'react'
import { countLines, DicomSrContent } from './DicomSrContent'
import { type Translate, useTranslation } from 'src/components/UI/use-translation'
import { DicomSrFlattener, type FlattenedSr } from 'src/imaging/reports/dicom-sr-flattener'
import type { SrDocument } from 'src/imaging/reports/sr-document'
import type { ViewerDicomSrStore } from 'src/stores/viewer/sources/viewer-dicom-sr-store'
import { Paper } from './Paper'
import type { ViewProps } from './view-props'

const NARROW_PX = 320
const WIDE_PX = 1080
const LARGEST_SCALE = 1.35

/** Letters grow with the tile. */
export function getFontScale(width: number): number {
  const part = (Math.min(Math.max(width, NARROW_PX), WIDE_PX) - NARROW_PX) / (WIDE_PX - NARROW_PX)
  return 1 + part * (LARGEST_SCALE - 1)
}

/** The names of their parts are in the language of the interface. */
const writeReports = (reports: readonly SrDocument[], _language: Translate) => reports.map(DicomSrFlattener.flatten)

/** There may be hundreds of reports: so many lines are there at first, and so many more once somebody gets to their end. */
const LINES_STEP = 10_000
const measureReport = (report: FlattenedSr | null) => (report ? report.header.length + countLines(report.content) : 0)

/** Structured reports as documents, one below the other. */
export const ReportView = observer(function ReportView(props: ViewProps<ViewerDicomSrStore>) {
  const t = useTranslation()
  const [width, setWidth] = useState(NARROW_PX)
  const { oReports } = props.store
  const reports = useMemo(() => writeReports(oReports, t), [oReports, t])
  const sizes = useMemo(() => reports.map(measureReport), [reports])
  const [room, setRoom] = useState(LINES_STEP)
  let count = 0
  let lines = 0
  while (count < reports.length && lines < room) lines += sizes[count++]
  const isWhole = count === reports.length
  const end = useRef<HTMLDivElement>(null)
  useEffect(() => {
    if (isWhole) return
    const add = () => setRoom(lines + LINES_STEP)
    const sight = new IntersectionObserver(entries => entries.some(({ isIntersecting }) => isIntersecting) && add())
    sight.observe(end.current!)
    return () => sight.disconnect()
  }, [lines, isWhole])
  return (
    <Paper {...props} onResize={setWidth}>
      {reports
        .slice(0, count)
        .map((lines, i) => lines && <DicomSrContent key={i} {...lines} fontScale={getFontScale(width)} />)}
      {!isWhole && <div ref={end} />}
    </Paper>
  )
})
