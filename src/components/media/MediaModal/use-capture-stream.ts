/*
 * Opens the camera and microphone for a capture and lets somebody change them in between.
 * Constraints and modificator are copied from the devices store into state, and useMediaStream
 * sees only these copies, so a new choice counts once takeChoice has copied it. While isChoosing
 * is true it gets null, which releases the devices.
 */
import { useContext, useEffect, useState } from 'react'
import { AttachmentType, type CapturedType } from 'src/core/media/file-types'
import { CameraFacing } from 'src/core/media/media-enums'
import { getCameraConstraints } from 'src/stores/media/devices-choice'
import type { LocalInputDevicesStore } from 'src/stores/media/local-input-devices-store'
import { LocalInputDevicesContext } from '../../contexts'
import { useMediaStream } from '../use-media-stream'

const CAPTURE_STREAM_DELAY_MS = 100

/**
 * An image asks for no sound and audio for no picture; any other type asks for both.
 */
const readConstraints = (type: CapturedType, devices: LocalInputDevicesStore): MediaStreamConstraints => ({
  ...(type !== AttachmentType.Image && { audio: devices.cActiveAudioConstraints }),
  ...(type !== AttachmentType.Audio && { video: getCameraConstraints(devices) }),
})

/** What the chosen devices see and hear; released while somebody chooses others. */
export function useCaptureStream(type: CapturedType) {
  const devices = useContext(LocalInputDevicesContext)!
  const [isChoosing, setIsChoosing] = useState(false)
  const [isAudioOn, setIsAudioOn] = useState(true)
  // Kept while it runs: a device that is plugged in meanwhile changes nothing.
  const [constraints, setConstraints] = useState(() => readConstraints(type, devices))
  const [modificator, setModificator] = useState(devices.oVideoModificator)
  const { retry, ...opened } = useMediaStream(isChoosing ? null : constraints, modificator, CAPTURE_STREAM_DELAY_MS)
  const { stream } = opened
  useEffect(() => {
    // Runs for a new stream too, as its tracks start enabled: whoever was muted stays muted after
    // changing devices.
    for (const track of stream?.getAudioTracks() ?? []) track.enabled = isAudioOn
  }, [stream, isAudioOn])

  const takeChoice = () => {
    setIsChoosing(false)
    setConstraints(readConstraints(type, devices))
    setModificator(devices.oVideoModificator)
  }
  return {
    ...opened,
    isChoosing,
    isAudioOn,
    choose: () => setIsChoosing(true),
    takeChoice,
    tryAgain() {
      // Unchanged constraints alone would open nothing again, hence the retry after it.
      takeChoice()
      retry()
    },
    switchCamera() {
      // Whatever else is selected, the first switch leads to the back camera.
      const isBack = devices.oSelectedCamera === CameraFacing.Back
      devices.setSelectedCamera(isBack ? CameraFacing.Front : CameraFacing.Back)
      takeChoice()
    },
    toggleAudio: () => setIsAudioOn(!isAudioOn),
  }
}
