import { DebugSection, report } from 'src/core/base/debug'
import { messageOf } from 'src/core/failures/failures'
import type { TextKey } from 'src/core/language/i18n'
import type { VideoModificator } from 'src/core/media/video-modificator'
import { stopMediaStream } from './streams'

/** Why there is no picture or sound. */
export enum DeviceProblem {
  /** Somebody, or the system, has not allowed it. */
  Refused = 'Refused',
  Missing = 'Missing',
  /** It is there, but can't be opened: most often another program holds it. */
  Busy = 'Busy',
  /** Unplugged while it was used. */
  Lost = 'Lost',
  /** The chosen background can't be drawn here: nobody is shown without it. */
  Background = 'Background',
}

/** What to do about it. */
export const DEVICE_ADVICE: Readonly<Record<DeviceProblem, TextKey>> = {
  [DeviceProblem.Refused]: 'forms.errors.media_device_refused',
  [DeviceProblem.Missing]: 'forms.errors.media_device_missing',
  [DeviceProblem.Busy]: 'forms.errors.media_device_error',
  [DeviceProblem.Lost]: 'forms.errors.media_device_lost',
  [DeviceProblem.Background]: 'forms.errors.media_device_background',
}

const PROBLEMS: Readonly<Record<string, DeviceProblem>> = {
  NotAllowedError: DeviceProblem.Refused,
  SecurityError: DeviceProblem.Refused,
  NotFoundError: DeviceProblem.Missing,
  OverconstrainedError: DeviceProblem.Missing,
  BackgroundError: DeviceProblem.Background,
}

/** The background could not be drawn; the devices are off again. */
class BackgroundError extends Error {
  override name = 'BackgroundError'
}

export type StreamAnswer = { stream: MediaStream; problem: null } | { stream: null; problem: DeviceProblem }

/** Draws another background behind whoever is in a stream. */
async function loadBackgrounds(modificator: VideoModificator) {
  const tell = (error: unknown) => {
    throw new BackgroundError(messageOf(error))
  }
  const { BackgroundProcessor } = await import('./background/background-processor').catch(tell)
  return async (stream: MediaStream): Promise<MediaStream> => {
    const [camera] = stream.getVideoTracks()
    if (!camera) return stream
    try {
      const { track } = await BackgroundProcessor.open(camera, modificator)
      return new MediaStream([track, ...stream.getAudioTracks()])
    } catch (error) {
      stopMediaStream(stream)
      return tell(error)
    }
  }
}

/**
 * `modificator`: what takes the place of the room behind whoever the camera sees. Whoever doesn't want the stream any more
 * gets none, and needn't be told why.
 */
export async function openMediaStream(
  constraints: MediaStreamConstraints,
  modificator: VideoModificator | null,
  isWanted = () => true,
): Promise<StreamAnswer> {
  try {
    // It may take long to arrive, and nobody could stop a camera that is on meanwhile.
    const modify = modificator && (await loadBackgrounds(modificator))
    if (!isWanted()) return { stream: null, problem: DeviceProblem.Lost }
    const devices = await navigator.mediaDevices.getUserMedia(constraints)
    if (!isWanted()) {
      stopMediaStream(devices)
      return { stream: null, problem: DeviceProblem.Lost }
    }
    const stream = modify ? await modify(devices) : devices
    report(DebugSection.MediaStreams, () => ({ constraints, success: true, stream, error: null }))
    return { stream, problem: null }
  } catch (error) {
    const { name, message } = error as Error
    console.info(message)
    report(DebugSection.MediaStreams, () => ({ constraints, success: false, stream: null, error }))
    return { stream: null, problem: PROBLEMS[name] ?? DeviceProblem.Busy }
  }
}
