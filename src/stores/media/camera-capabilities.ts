/*
 * Turns the maxima that a camera reports into the names of the resolutions and framerates to
 * offer, and tells whether two such results are the same.
 */
import { CAMERA_FRAMERATES, CAMERA_RESOLUTIONS, CameraFramerate, CameraResolution } from 'src/core/media/media-enums'

export type CameraCapabilities = { resolutions: CameraResolution[]; framerates: CameraFramerate[] }

const RESOLUTIONS = Object.values(CameraResolution)

/** What a camera can be asked for: all that fits, and one step more where it delivers more than that. */
export function listCapabilities({ width, height, frameRate }: MediaTrackCapabilities): CameraCapabilities {
  const [maxWidth = 0, maxHeight = 0, maxRate = 0] = [width?.max, height?.max, frameRate?.max]
  const isFitting = (resolution: CameraResolution) =>
    CAMERA_RESOLUTIONS[resolution].width <= maxWidth && CAMERA_RESOLUTIONS[resolution].height <= maxHeight
  const resolutions = RESOLUTIONS.filter(isFitting)
  // The last that fits is the largest only as long as the enum lists its members from small to
  // large.
  const largest = resolutions.at(-1)
  // Only the width counts here: 1600x1200 is wider than Medium but too narrow for High, so High is
  // offered too. Where nothing fits, nothing is added.
  if (largest && maxWidth > CAMERA_RESOLUTIONS[largest].width) {
    const next = RESOLUTIONS[RESOLUTIONS.indexOf(largest) + 1]
    if (next) resolutions.push(next)
  }
  const framerates = Object.values(CameraFramerate).filter(rate => CAMERA_FRAMERATES[rate].framerate <= maxRate)
  return { resolutions, framerates }
}

const hasSame = (a: readonly unknown[], b: readonly unknown[]) =>
  a.length === b.length && a.every(value => b.includes(value))

export const isSameCapabilities = (a: CameraCapabilities, b: CameraCapabilities) =>
  hasSame(a.resolutions, b.resolutions) && hasSame(a.framerates, b.framerates)
