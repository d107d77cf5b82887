/**
 * Makes 2D canvases of a given size, filled with one colour if asked, and encodes a canvas as a
 * blob behind a promise.
 */
type Drawing = { canvas: HTMLCanvasElement; context: CanvasRenderingContext2D }

/** Null where the browser gives nothing to draw on. */
export function createDrawing(width: number, height: number, background?: string): Drawing | null {
  const canvas = document.createElement('canvas')
  canvas.width = width
  canvas.height = height
  const context = canvas.getContext('2d')
  if (!context) return null
  context.imageSmoothingQuality = 'high'
  if (background) {
    context.fillStyle = background
    context.fillRect(0, 0, width, height)
  }
  return { canvas, context }
}

/**
 * Gives null when the canvas can't be encoded, as when one side is 0.
 */
export function toBlob(canvas: HTMLCanvasElement, type: string, quality?: number): Promise<Blob | null> {
  return new Promise(resolve => canvas.toBlob(resolve, type, quality))
}
