import { observer } from 'mobx-react-lite'
import { useMemo, useState } from 'react'
import { DicomSrContent } from './DicomSrContent'
import { type Translate, useTranslation } from 'src/components/UI/use-translation'
import { DicomSrFlattener } from 'src/imaging/reports/dicom-sr-flattener'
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

/** Structured reports as documents, one below the other. */
export const ReportView = observer(function ReportView(props: ViewProps<ViewerDicomSrStore>) {
  const t = useTranslation()
  const [width, setWidth] = useState(NARROW_PX)
  const { oReports } = props.store
  const reports = useMemo(() => writeReports(oReports, t), [oReports, t])
  return (
    <Paper {...props} onResize={setWidth}>
      {reports.map((lines, i) => lines && <DicomSrContent key={i} {...lines} fontScale={getFontScale(width)} />)}
    </Paper>
  )
})
