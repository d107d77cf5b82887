import { getCroppedImage, getNaturalSizeFromImageFile } from 'src/storage/media/pictures'

const SIZE = 400
const QUALITY = 0.9

/** The middle of a picture as a data address; empty when the file is none. */
export async function cutSquare(file: File): Promise<string> {
  const url = URL.createObjectURL(file)
  try {
    const { naturalWidth: width, naturalHeight: height } = await getNaturalSizeFromImageFile(file)
    const side = Math.min(width, height)
    const crop = { x: (width - side) / 2, y: (height - side) / 2, width: side, height: side }
    return await getCroppedImage(url, crop, SIZE, 'image/jpeg', QUALITY)
  } catch {
    return ''
  } finally {
    URL.revokeObjectURL(url)
  }
}
