import type { DataSet } from 'dicom-parser'
import { readText } from './dicom-dataset'

/** `isFallback`: the device has told nothing. */
export type FrameRate = { fps: number; isFallback: boolean }

const FRAME_TIME = 'x00181063'
const FRAME_TIMES = 'x00181065'
const FALLBACK: FrameRate = { fps: 2, isFallback: true }
/** Screens show no more. */
const MAX_FPS = 60

/** Images a second, as they were taken. */
export function readFrameRate(dataset: DataSet | undefined): FrameRate {
  if (!dataset) return FALLBACK
  const times = (readText(dataset, FRAME_TIME) || readText(dataset, FRAME_TIMES)).split('\\').map(Number)
  const mean = times.reduce((sum, time) => sum + time, 0) / times.length
  const fps = Math.round(1000 / mean)
  return fps >= 1 && Number.isFinite(fps) ? { fps: Math.min(fps, MAX_FPS), isFallback: false } : FALLBACK
}
