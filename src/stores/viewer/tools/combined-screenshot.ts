/*
 * Joins the pictures of several tiles into one image. combineScreenshots loads the blobs, leaves
 * out those that give no picture, has layOutPictures place the rest, and draws each in the middle
 * of its cell.
 */
import { fitSize } from 'src/core/media/fit-size'
import { getReadingDirection } from 'src/core/language/reading-direction'
import { createDrawing } from 'src/storage/media/canvas'
import { MediaService } from 'src/storage/media-service'

type Size = { width: number; height: number }

const GAP = 12

/** The middle of a cell for each picture, row by row; what is left over of the last row has no room. */
export function layOutPictures(count: number, cols: number, { width, height }: Size, direction: 1 | -1) {
  // There is one gap fewer than cells: two rows of 50 make 2 * 62 - 12 = 112. No cells would give
  // -12, so the caller makes no drawing without pictures.
  const length = (cells: number, size: number) => cells * (size + GAP) - GAP
  // The last column in use, so one picture in a layout of two columns is not given an empty second
  // one.
  const last = Math.min(count, cols) - 1
  return {
    width: length(last + 1, width),
    height: length(Math.ceil(count / cols), height),
    cells: Array.from({ length: count }, (_, i) => ({
      x: (direction > 0 ? i % cols : last - (i % cols)) * (width + GAP),
      y: Math.floor(i / cols) * (height + GAP),
    })),
  }
}

type Colors = { ground: string; gaps: string }

/** Pictures of several tiles side by side, each as large as its cell allows. */
export async function combineScreenshots(blobs: readonly Blob[], cols: number, cell: Size, colors: Colors) {
  const urls = blobs.map(blob => URL.createObjectURL(blob))
  const loaded = await Promise.all(urls.map(MediaService.createImageElementWithErrorHandling))
  // The addresses must live until the images have loaded from them.
  for (const url of urls) URL.revokeObjectURL(url)
  // Later pictures move up, so a failed one leaves no hole.
  const pictures = loaded.filter(picture => picture !== null)
  const { width, height, cells } = layOutPictures(pictures.length, cols, cell, getReadingDirection())
  const drawing = pictures.length ? createDrawing(width, height, colors.gaps) : null
  if (!drawing) return null
  const { canvas, context } = drawing
  context.fillStyle = colors.ground
  for (const [i, picture] of pictures.entries()) {
    const { x, y } = cells[i]
    const size = fitSize(picture.naturalWidth, picture.naturalHeight, cell.width, cell.height)
    // Fills the margins beside a picture whose shape differs from its cell.
    context.fillRect(x, y, cell.width, cell.height)
    const left = x + (cell.width - size.width) / 2
    context.drawImage(picture, left, y + (cell.height - size.height) / 2, size.width, size.height)
  }
  return MediaService.getBlobFromCanvas(canvas)
}
