/*
 * Draws one JPEG for a whole series; an image that can't be drawn is logged and leaves the plain
 * film, so its failure doesn't reach the caller.
 */
import { GRID_SIZE_PX, GridSize, JPEG_MIME } from 'src/core/media/file-types'
import { createDrawing, toBlob } from 'src/storage/media/canvas'
import { THUMBNAIL_QUALITY } from 'src/storage/media/pictures'
import { imageWorker } from './image-worker'
import type { Series } from './series'

const BOX = GRID_SIZE_PX[GridSize.Large]
const FILM = '#000'

/** The middle image, or a dark film: what a series is and whose stands over it. */
export async function drawSeries(series: Series, showsImage: boolean): Promise<Blob | null> {
  // Rounds down: index 2 for five images and for four. An empty series throws here.
  const { content } = series[Math.floor(series.length / 2)]
  const picture = showsImage
    ? await imageWorker.run('drawImage', { file: content, box: BOX }).catch(error => {
        console.error('An image was not drawn', error)
        return null
      })
    : null
  // Without a picture the film is a square of the box size.
  const drawing = createDrawing(picture?.width ?? BOX, picture?.height ?? BOX, FILM)
  if (picture) drawing?.context.putImageData(new ImageData(picture.pixels, picture.width, picture.height), 0, 0)
  return drawing && toBlob(drawing.canvas, JPEG_MIME, THUMBNAIL_QUALITY)
}
