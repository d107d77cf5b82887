import { createDrawing } from 'src/storage/media/canvas'
import { MediaService } from 'src/storage/media-service'

/** The lines of a text as they break after so many letters of one width. */
export const breakLines = (text: string, letters: number): string[] =>
  text.split(/\r\n?|\n/).flatMap(line => line.match(new RegExp(`.{1,${letters}}`, 'gu')) ?? [''])

/** What is in sight of a text in letters of one width. */
export async function drawText(paper: HTMLElement, text: HTMLElement): Promise<Blob | null> {
  const { clientWidth: width, clientHeight: height, scrollTop } = paper
  const style = getComputedStyle(text)
  const drawing = createDrawing(width * devicePixelRatio, height * devicePixelRatio)
  if (!drawing) return null
  const { canvas, context } = drawing
  context.scale(devicePixelRatio, devicePixelRatio)
  context.fillStyle = getComputedStyle(paper).backgroundColor
  context.fillRect(0, 0, width, height)
  Object.assign(context, { fillStyle: style.color, font: `${style.fontSize} ${style.fontFamily}`, textBaseline: 'top' })
  const lines = breakLines(text.textContent, Math.max(1, Math.floor(text.clientWidth / context.measureText('0').width)))
  const lineHeight = Number.parseFloat(style.lineHeight)
  for (const [i, line] of lines.entries()) {
    context.fillText(line, text.offsetLeft, text.offsetTop + i * lineHeight - scrollTop)
  }
  return MediaService.getBlobFromCanvas(canvas)
}
