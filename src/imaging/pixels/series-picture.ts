/*
 * Draws the small picture of a series from the image in its middle. What that image is decides the
 * way: pixels are unpacked, reports are written on a sheet, and documents show a page, the last
 * two darkened. A way that finds nothing to draw answers null, and `drawSeries` turns that, like
 * any failure, into a black square.
 */
import { GRID_SIZE_PX, GridSize, JPEG_MIME } from 'src/core/media/file-types'
import { SopClassType, TransferSyntaxType } from 'src/core/viewer/dicom-kinds'
import { createDrawing, toBlob } from 'src/storage/media/canvas'
import { THUMBNAIL_QUALITY } from 'src/storage/media/pictures'
import { imageWorker } from '../files/image-worker'
import type { Series, SeriesImage } from '../files/series'

const BOX = GRID_SIZE_PX[GridSize.Large]
const FILM = '#000'

type Film = { info: Pick<SeriesImage['info'], 'numberOfFrames'>; content: Blob }

/** The image in the middle of a film, or the only one. */
export async function drawImage({ info, content }: Film): Promise<Blob | null> {
  const unpacked = await imageWorker.run('drawImage', { file: content, box: BOX })
  // Frames count from 1 here: a single one gives 1, five give 3, and four give 3 too.
  const frame = Math.floor(info.numberOfFrames / 2) + 1
  // What the worker can't unpack comes back empty; only then is the other decoder loaded.
  const picture = unpacked ?? (await (await import('./draw-packed')).drawPacked(content, frame, BOX))
  const drawing = picture && createDrawing(picture.width, picture.height)
  if (!drawing) return null
  drawing.context.putImageData(new ImageData(picture.pixels, picture.width, picture.height), 0, 0)
  return toBlob(drawing.canvas, JPEG_MIME, THUMBNAIL_QUALITY)
}

async function drawReport({ content }: SeriesImage, use24Hours: boolean): Promise<Blob | null> {
  // Loaded together, and only once there is a report to draw.
  const [{ readReport }, { DicomSrFlattener }, { writeReport }, { drawSheet }] = await Promise.all([
    import('../reports/read-reports'),
    import('../reports/dicom-sr-flattener'),
    import('../reports/report-lines'),
    import('src/storage/media/text-picture'),
  ])
  const report = DicomSrFlattener.flatten(await readReport(content))
  return report && drawSheet(writeReport(report, use24Hours), report.documentType)
}

async function drawDocument({ content }: SeriesImage): Promise<Blob | null> {
  const file = await imageWorker.run('findDocument', content)
  if (!file) return null
  const url = URL.createObjectURL(file)
  try {
    // The `await` matters: without it, `finally` would take the address back while the document is
    // still being read.
    return await (await import('src/storage/media/pdf-picture')).getPdfThumbnail(url)
  } finally {
    URL.revokeObjectURL(url)
  }
}

/** The upper part of a page, so dark that whose it is can be read over it. */
async function dim(page: Blob | null): Promise<Blob | null> {
  const picture = page && (await createImageBitmap(page))
  const drawing = picture && createDrawing(BOX, BOX, FILM)
  if (!drawing) return null
  const { canvas, context } = drawing
  // Half of the page over black leaves white at about 128 of 255.
  context.globalAlpha = 0.5
  // The width fills the box and the height follows. A page of 600 × 800 becomes a third higher
  // than the box and loses its lower end; one wider than high leaves black below.
  context.drawImage(picture, 0, 0, BOX, (BOX * picture.height) / picture.width)
  return toBlob(canvas, JPEG_MIME, THUMBNAIL_QUALITY)
}

async function draw(image: SeriesImage, use24Hours: boolean): Promise<Blob | null> {
  const { sopClassType, hasPixelSequence, transferSyntaxType } = image.info
  // Pixels come first, whatever the class says; those of another kind than images get no picture.
  if (hasPixelSequence) return transferSyntaxType === TransferSyntaxType.Image ? drawImage(image) : null
  if (sopClassType === SopClassType.SR) return dim(await drawReport(image, use24Hours))
  return sopClassType === SopClassType.PDF ? dim(await drawDocument(image)) : null
}

/** The middle one of its images, or a dark film: what a series is and whose stands over it. */
export async function drawSeries(series: Series, use24Hours: boolean): Promise<Blob | null> {
  try {
    // Of five images this takes the third, of four the third too. An empty series has none, so
    // `draw` fails on it and the black film follows.
    const picture = await draw(series[Math.floor(series.length / 2)], use24Hours)
    if (picture) return picture
  } catch (error) {
    console.warn('A series has no picture', error)
  }
  // Null is left only for when no canvas can be had, or it gives no file.
  const film = createDrawing(BOX, BOX, FILM)
  return film && toBlob(film.canvas, JPEG_MIME, THUMBNAIL_QUALITY)
}
