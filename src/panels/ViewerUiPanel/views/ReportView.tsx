import { observer } from 'mobx-react-lite'
import { useState } from 'react'
import { DicomSrContent } from 'src/components/viewer/DicomSrContent/DicomSrContent'
import { useTranslation } from 'src/components/UI/use-translation'
import { DicomSrFlattener } from 'src/imaging/dicom-sr-flattener'
import type { ViewerDicomSrStore } from 'src/stores/viewer/viewer-dicom-sr-store'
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

/** Structured reports as documents, one below the other. */
export const ReportView = observer(function ReportView(props: ViewProps<ViewerDicomSrStore>) {
  useTranslation() // the names of their parts follow the interface
  const [width, setWidth] = useState(NARROW_PX)
  return (
    <Paper {...props} onResize={setWidth}>
      {props.store.oReports.map((report, i) => {
        const lines = DicomSrFlattener.flatten(report)
        return lines && <DicomSrContent key={i} {...lines} fontScale={getFontScale(width)} />
      })}
    </Paper>
  )
})
