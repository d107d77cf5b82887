import {
  SHARING_FRAMERATES,
  SHARING_QUALITIES,
  type SharingFramerate,
  type SharingQuality,
} from 'src/core/media/media-enums'

type Size = { width: number; height: number }

/** On a screen that is higher than wide the sides of the quality's size are swapped. */
export function getScreenConstraints(quality: SharingQuality, framerate: SharingFramerate, screen: Size) {
  const { maxWidth, maxHeight } = SHARING_QUALITIES[quality]
  const [width, height] = screen.width > screen.height ? [maxWidth, maxHeight] : [maxHeight, maxWidth]
  return {
    ...(width && height && { width: { max: width }, height: { max: height } }),
    frameRate: { max: SHARING_FRAMERATES[framerate].framerate },
  }
}

/** The pixels of a picture at this quality; nothing when they aren't limited. */
export function getPixelLimit(quality: SharingQuality): number | undefined {
  const { maxWidth, maxHeight } = SHARING_QUALITIES[quality]
  return maxWidth && maxHeight && maxWidth * maxHeight
}

/** The size to shrink to, of the same proportions; null when the picture keeps to the limit. */
export function limitPixels({ width, height }: Size, limit: number): Size | null {
  if (width * height <= limit) return null
  const ratio = width / height
  const newHeight = Math.floor(Math.sqrt(limit / ratio))
  return { width: Math.floor(newHeight * ratio), height: newHeight }
}
