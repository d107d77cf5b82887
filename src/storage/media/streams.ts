import { DebugSection, report } from 'src/core/base/debug'
import type { SharingFramerate, SharingQuality } from 'src/core/media/media-enums'
import { getPixelLimit, getScreenConstraints, limitPixels } from './screen-limits'

export type MediaDevice = { type: MediaDeviceKind; deviceId: string; label: string }
type MediaDeviceLists = { audioInput: MediaDevice[]; audioOutput: MediaDevice[]; videoInput: MediaDevice[] }

const LISTS = { audioinput: 'audioInput', audiooutput: 'audioOutput', videoinput: 'videoInput' } as const
/** The browser's names for devices that are listed anyway. */
const ALIASES = ['default', 'communications']
const LIMIT_PERIOD_MS = 3000

export const supportsScreenCapture = !!globalThis.navigator?.mediaDevices?.getDisplayMedia

/** "Camera (046d:0825)" → "Camera". Other colons stand in names, by which two cameras of one maker are told apart. */
export const cleanDeviceLabel = (label: string): string => label.replace(/ \([^()]*:[^()]*\)$/, '')

export async function getMediaDevices(): Promise<MediaDeviceLists> {
  const lists: MediaDeviceLists = { audioInput: [], audioOutput: [], videoInput: [] }
  for (const { kind, deviceId, label } of (await navigator.mediaDevices?.enumerateDevices()) ?? []) {
    if (!deviceId || ALIASES.includes(deviceId)) continue
    lists[LISTS[kind]]?.push({ type: kind, deviceId, label: cleanDeviceLabel(label) })
  }
  return lists
}

/** Browsers have one name for a person's no and the system's. */
const isOwnWish = (error: unknown) =>
  error instanceof DOMException && error.name === 'NotAllowedError' && !/system/i.test(error.message)

/** Null where the person has decided not to share anything. */
export async function getOptimizedSharedStream(
  sharingQuality: SharingQuality,
  sharingFramerate: SharingFramerate,
  audio: boolean,
): Promise<MediaStream | null> {
  if (!supportsScreenCapture) return null
  try {
    const constraints = { audio, video: getScreenConstraints(sharingQuality, sharingFramerate, screen) }
    const stream = await navigator.mediaDevices.getDisplayMedia(constraints)
    const limit = getPixelLimit(sharingQuality)
    if (limit) keepPixelLimit(stream, limit)
    report(DebugSection.MediaStreams, () => ({ constraints, success: true, stream, error: null }))
    return stream
  } catch (error) {
    if (isOwnWish(error)) return null
    throw error
  }
}

/** A shared window can grow at any time. */
function keepPixelLimit(stream: MediaStream, limit: number) {
  void updateStreamPixelLimit(stream, limit)
  const timer = setInterval(() => {
    if (stream.active) void updateStreamPixelLimit(stream, limit)
    else clearInterval(timer)
  }, LIMIT_PERIOD_MS)
}

export async function updateStreamPixelLimit(stream: MediaStream, limit: number): Promise<void> {
  const track = stream.getVideoTracks()[0]
  if (!track) return
  const { width = screen.width, height = screen.height } = track.getSettings()
  const size = limitPixels({ width, height }, limit)
  if (!size) return
  // Constraints replace the former ones: the frame rate must stay limited.
  const constraints = { ...track.getConstraints(), width: { max: size.width }, height: { max: size.height } }
  await track.applyConstraints(constraints).catch(() => undefined)
}

export function stopMediaStream(stream: MediaStream): void {
  for (const track of stream.getTracks()) track.stop()
}

/** A camera's picture with another background. */
export type ModifiedTrack = CanvasCaptureMediaStreamTrack & { originalTrack: MediaStreamTrack }

export const hasBackground = (track: MediaStreamTrack): track is ModifiedTrack => 'originalTrack' in track

/** The camera itself, beneath any background. */
export function getCameraTrack(stream: MediaStream): MediaStreamTrack | undefined {
  const [track] = stream.getVideoTracks()
  return track && hasBackground(track) ? track.originalTrack : track
}
