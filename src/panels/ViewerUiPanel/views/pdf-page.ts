/*
 * Draws one page of a PDF into an element: a canvas of the whole page, a sharper canvas over the
 * part in sight where the whole can't be sharp enough, and a layer of text and links. A draw does
 * the whole page first, because the detail needs the loaded page and the canvas that this step
 * leaves behind. Both steps return early when nothing has changed, so a draw may be asked for
 * after each scroll. A newer drawing cancels the older one, which then ends quietly. Clearing
 * empties the element but keeps the loaded page, and the next draw starts anew.
 */
import type { PDFPageProxy, RenderTask } from 'pdfjs-dist'
import { translate } from 'src/core/language/i18n'
import { getLargestScale } from 'src/storage/media/page-scale'
import { lacksPart, type PdfFile } from 'src/storage/media/pdf-file'
import styles from './PdfView.module.css'

/** False when something else is drawn by now. */
async function isDrawn({ promise }: RenderTask): Promise<boolean> {
  try {
    await promise
    return true
  } catch (error) {
    // A cancelled render rejects its promise, which is no failure here. Other errors go on to
    // draw(), which shows the notice and passes them to its caller.
    if ((error as Error).name === 'RenderingCancelledException') return false
    throw error
  }
}

/** A page can name one link a million times. */
const MAX_LINKS = 5000

/** What can be selected is an element for each piece of text: the canvas shows the others. */
const [MAX_PIECES, MAX_LETTERS] = [5000, 300_000]

/**
 * Both counts run through the whole stream of a page. The chunk that crosses a limit is dropped
 * whole and the stream ends there: after 4,990 pieces, a chunk of 20 is left out, though 10 would
 * still fit.
 */
function limitText() {
  let [pieces, letters] = [0, 0]
  return new TransformStream<{ items: { str?: string }[] }>({
    transform(content, controller) {
      pieces += content.items.length
      for (const { str = '' } of content.items) letters += str.length
      if (pieces > MAX_PIECES || letters > MAX_LETTERS) controller.terminate()
      else controller.enqueue(content)
    },
  })
}

type Link = { subtype: string; rect: number[]; url?: string; dest?: unknown }

/** One page: an empty sheet until somebody comes near. */
export class PdfPage {
  readonly element = document.createElement('div')
  private page: PDFPageProxy | undefined
  private canvas: HTMLCanvasElement | undefined
  private drawing: RenderTask | undefined
  /**
   * The width last asked for, in CSS pixels, even while its drawing is under way. 0 means that
   * there is none.
   */
  private drawnWidth = 0
  /** How many are under way. */
  private draws = 0
  private hasText = false
  /** Says that something is missing. */
  private readonly notice = document.createElement('p')
  /** What is in sight of a page that is too large for one drawing. */
  private detail: { canvas: HTMLCanvasElement; key: string } | undefined
  private detailing: RenderTask | undefined

  constructor(
    private readonly file: PdfFile,
    readonly number: number,
    size: { width: number; height: number },
    private readonly openLink: (link: Link) => void,
  ) {
    this.element.className = styles.page
    this.element.dataset.page = String(number)
    this.notice.className = styles.notice
    this.setSize(size)
  }

  private setSize({ width, height }: { width: number; height: number }) {
    this.element.style.aspectRatio = `${width} / ${height}`
  }

  /** As sharp as the screen shows it at its present width; `sight` is what can be seen of the document. */
  async draw(sight: DOMRect): Promise<void> {
    this.draws++
    try {
      await this.drawWhole()
      await this.drawDetail(sight)
    } catch (error) {
      this.tellIncomplete()
      throw error
    } finally {
      this.draws--
    }
    // Only what somebody looks at keeps its pictures, to be drawn larger soon.
    const { top, bottom } = this.element.getBoundingClientRect()
    // Draws can overlap, so only the last to end may clean up. The page's box is measured afresh,
    // since it may have been scrolled away during the drawing.
    if (!this.draws && (top >= sight.bottom || bottom <= sight.top)) this.page?.cleanup()
  }

  private tellIncomplete() {
    this.notice.textContent = translate('content.labels.page_incomplete')
    this.element.append(this.notice)
  }

  private async drawWhole(): Promise<void> {
    const width = this.element.clientWidth
    if (!width || width === this.drawnWidth) return
    // Set before the first wait, so that a second call at the same width returns at once.
    this.drawnWidth = width
    const isFirst = !this.page
    this.page ??= await this.file.document.getPage(this.number)
    const unscaled = this.page.getViewport({ scale: 1 })
    // Until now the page had the size that the constructor was given, which needn't be its own.
    if (isFirst) this.setSize(unscaled)
    // An element 900 pixels wide for a page of 600 units, on a screen with a pixel ratio of 2,
    // asks for a scale of 1.5 * 2 = 3. The largest scale may lower that.
    const sharp = (width / unscaled.width) * Math.max(devicePixelRatio, 1)
    const largest = getLargestScale(unscaled)
    const viewport = this.page.getViewport({ scale: Math.min(sharp, largest) })
    const canvas = document.createElement('canvas')
    canvas.width = Math.max(Math.floor(viewport.width), 1)
    canvas.height = Math.max(Math.floor(viewport.height), 1)
    this.drawing?.cancel()
    // While the page was loading, another draw may have set a new width, or clear() may have set
    // 0.
    if (this.drawnWidth !== width) return // somebody went on zooming, or away
    this.drawing = this.page.render({ canvas, viewport, annotationMode: this.file.library.AnnotationMode.ENABLE })
    // The former drawing stays in sight until the new one is there.
    if (!this.canvas) this.element.prepend(canvas)
    if (!(await isDrawn(this.drawing))) return
    if (this.canvas && this.canvas !== canvas) this.canvas.replaceWith(canvas)
    this.canvas = canvas
    // The text layer is laid out at scale 1 and grows by this factor. It leaves out the pixel
    // ratio, because it counts in CSS pixels.
    this.element.style.setProperty('--total-scale-factor', String(width / unscaled.width))
    if (lacksPart(this.page)) this.tellIncomplete()
    else this.notice.remove()
    if (this.hasText) return
    // Set before the wait, or an overlapping draw would add a second layer. Later drawings keep
    // the layer and only change the factor above.
    this.hasText = true
    await this.addText(this.page)
  }

  private async drawDetail(sight: DOMRect): Promise<void> {
    if (!this.page || !this.canvas) return
    const page = this.element.getBoundingClientRect()
    const unscaled = this.page.getViewport({ scale: 1 })
    const scale = (page.width / unscaled.width) * Math.max(devicePixelRatio, 1)
    // The corner of the visible part, counted from the page's own. If the page begins 1,000 pixels
    // above a sight 800 high, start.y is 1,000 and the height is 1,800 - 1,000 = 800.
    const start = { x: Math.max(sight.left - page.left, 0), y: Math.max(sight.top - page.top, 0) }
    const width = Math.min(sight.right - page.left, page.width) - start.x
    const height = Math.min(sight.bottom - page.top, page.height) - start.y
    // Width or height is zero or negative when the page lies outside the sight.
    if (scale <= getLargestScale(unscaled) || width <= 0 || height <= 0) return this.dropDetail()
    const key = [page.width, start.x, start.y, width, height].join()
    if (this.detail?.key === key) return
    const sharp = scale / (page.width / unscaled.width)
    const canvas = document.createElement('canvas')
    canvas.className = styles.detail
    Object.assign(canvas, { width: Math.ceil(width * sharp), height: Math.ceil(height * sharp) })
    // Shares of the page rather than pixels, so the detail stays over its part when the page
    // changes its width before the next drawing.
    const place = { left: start.x / page.width, top: start.y / page.height }
    const size = { width: width / page.width, height: height / page.height }
    for (const [name, part] of Object.entries({ ...place, ...size })) canvas.style.setProperty(name, `${part * 100}%`)
    this.detailing?.cancel()
    // The negative offset moves the visible corner to the canvas's origin: 1,000 CSS pixels down
    // at a pixel ratio of 2 gives -2,000.
    const viewport = this.page.getViewport({ scale, offsetX: -start.x * sharp, offsetY: -start.y * sharp })
    this.detailing = this.page.render({ canvas, viewport, annotationMode: this.file.library.AnnotationMode.ENABLE })
    // clear() may have removed the whole drawing in the meantime; then there is nothing to lay the
    // detail on.
    if (!(await isDrawn(this.detailing)) || !this.canvas) return
    this.dropDetail()
    this.canvas.after(canvas)
    this.detail = { canvas, key }
  }

  private dropDetail() {
    this.detail?.canvas.remove()
    this.detail = undefined
  }

  /** Gives its memory back. */
  clear() {
    this.drawing?.cancel()
    this.detailing?.cancel()
    this.detail = undefined
    // Makes a draw that still waits for its page give up, and lets the next one begin even at the
    // same width.
    this.drawnWidth = 0
    this.hasText = false
    this.canvas = undefined
    this.element.replaceChildren()
    this.page?.cleanup()
  }

  private async addText(page: PDFPageProxy) {
    const viewport = page.getViewport({ scale: 1 })
    const text = document.createElement('div')
    text.className = styles.text
    const links = document.createElement('div')
    this.element.append(text, links)
    await new this.file.library.TextLayer({
      textContentSource: page.streamTextContent().pipeThrough(limitText()),
      container: text,
      viewport,
    }).render()
    // The limit counts annotations of all kinds, before the links are picked out.
    for (const link of ((await page.getAnnotations()) as Link[]).slice(0, MAX_LINKS)) {
      if (link.subtype !== 'Link' || !(link.url || link.dest)) continue
      const [left, bottom, right, top] = link.rect
      // PDF counts upwards from the bottom, the viewport downwards from the top, and a rotated
      // page can swap the corners; hence the minimum and the absolute difference below. On an
      // upright page of 500 by 800, the rect 100, 700, 200, 720 gets a top of 80 / 800 = 10% and a
      // height of 2.5%.
      const [x1, y1] = viewport.convertToViewportPoint(left, bottom) as number[]
      const [x2, y2] = viewport.convertToViewportPoint(right, top) as number[]
      const anchor = document.createElement('a')
      anchor.className = styles.link
      anchor.href = link.url ?? '#'
      anchor.rel = 'noopener noreferrer nofollow'
      anchor.title = link.url ?? ''
      Object.assign(anchor.style, {
        left: `${(Math.min(x1, x2) / viewport.width) * 100}%`,
        top: `${(Math.min(y1, y2) / viewport.height) * 100}%`,
        width: `${(Math.abs(x2 - x1) / viewport.width) * 100}%`,
        height: `${(Math.abs(y2 - y1) / viewport.height) * 100}%`,
      })
      anchor.addEventListener('click', event => {
        event.preventDefault()
        this.openLink(link)
      })
      links.append(anchor)
    }
  }
}
