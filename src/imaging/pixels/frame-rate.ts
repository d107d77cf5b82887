import type { DataSet } from 'dicom-parser'
import { readText } from '../files/dicom-dataset'
import { DICOM_TAGS } from '../files/dicom-tags'

/** `isFallback`: the device has told nothing. */
export type FrameRate = { fps: number; isFallback: boolean }

const FALLBACK: FrameRate = { fps: 2, isFallback: true }
/** Screens show no more. */
export const MAX_FPS = 60

/** Images a second, as they were taken. */
export function readFrameRate(dataset: DataSet | undefined): FrameRate {
  if (!dataset) return FALLBACK
  const times = (readText(dataset, DICOM_TAGS.FRAME_TIME) || readText(dataset, DICOM_TAGS.FRAME_TIME_VECTOR))
    .split('\\')
    .map(Number)
  const mean = times.reduce((sum, time) => sum + time, 0) / times.length
  const fps = Math.round(1000 / mean)
  return fps >= 1 && Number.isFinite(fps) ? { fps: Math.min(fps, MAX_FPS), isFallback: false } : FALLBACK
}
