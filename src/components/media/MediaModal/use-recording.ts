/*
 * Runs one Recording over a stream and hands its blob to onSubmit. Unless discarded, the Recording
 * calls finish whatever ended it: the time limit, a lost device or the cleanup of the effect.
 * Without a blob there is an error message and start works again; a recording cut short is
 * submitted, with a warning.
 */
import { useEffect, useState } from 'react'
import { BaseStore } from 'src/core/base/base-store'
import { Environment } from 'src/core/environment/environment'
import { AttachmentType } from 'src/core/media/file-types'
import type { CameraResolution } from 'src/core/media/media-enums'
import { CAPTURE_LIMITS, getRecorderOptions, type RecordedType } from './capture-format'
import { type Recorded, Recording } from './recording'

type Options = {
  stream: MediaStream | null
  type: RecordedType
  resolution: CameraResolution
  onSubmit: (blob: Blob, isAudio: boolean) => void
}

/** The iOS app chooses its format by itself. */
const isSupported = (mimeType: string) => !Environment.isIosApp && MediaRecorder.isTypeSupported(mimeType)

/** Whoever leaves while it runs gets what was recorded until then; only `discard` throws it away. */
export function useRecording({ stream, type, resolution, onSubmit }: Options) {
  const [recording, setRecording] = useState<Recording | null>(null)
  const [isPaused, setIsPaused] = useState(false)
  // Unmounting calls stop, and finish still submits afterwards. On a recorder that is already
  // inactive stop does nothing.
  useEffect(() => recording?.stop, [recording])

  const fail = () => {
    setRecording(null)
    BaseStore.emitError({ message: 'flash.errors.nothing_recorded' })
  }
  const finish = ({ blob, isCutShort }: Recorded) => {
    if (!blob) return fail()
    onSubmit(blob, type === AttachmentType.Audio)
    if (isCutShort) BaseStore.emitWarning({ message: 'flash.warnings.recording_cut_short' })
  }
  const start = () => {
    // After a successful end the Recording stays in the state, so a second start does nothing.
    if (!stream || recording) return
    setIsPaused(false)
    // Both creating a MediaRecorder and starting it can throw, and the constructor of Recording
    // does both.
    try {
      setRecording(
        new Recording(stream, getRecorderOptions(type, resolution, isSupported), CAPTURE_LIMITS[type], finish),
      )
    } catch (error) {
      console.error('Nothing can be recorded', error)
      fail()
    }
  }
  const togglePause = () => {
    recording?.togglePause()
    setIsPaused(!isPaused)
  }
  return { recording, isPaused, start, togglePause }
}
