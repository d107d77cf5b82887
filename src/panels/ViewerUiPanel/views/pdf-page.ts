import type { PDFPageProxy, RenderTask } from 'pdfjs-dist'
import type { PdfFile } from 'src/storage/media/pdf-file'
import styles from './PdfView.module.css'

/** Browsers draw nothing on larger ones. */
const MAX_CANVAS_PIXELS = 4096 * 4096

type Link = { subtype: string; rect: number[]; url?: string; dest?: unknown }

/** One page: an empty sheet until somebody comes near. */
export class PdfPage {
  readonly element = document.createElement('div')
  private page: PDFPageProxy | undefined
  private canvas: HTMLCanvasElement | undefined
  private drawing: RenderTask | undefined
  private drawnWidth = 0

  constructor(
    private readonly file: PdfFile,
    readonly number: number,
    size: { width: number; height: number },
    private readonly openLink: (link: Link) => void,
  ) {
    this.element.className = styles.page
    this.element.dataset.page = String(number)
    this.setSize(size)
  }

  private setSize({ width, height }: { width: number; height: number }) {
    this.element.style.aspectRatio = `${width} / ${height}`
  }

  /** As sharp as the screen shows it at its present width. */
  async draw(): Promise<void> {
    const width = this.element.clientWidth
    if (!width || width === this.drawnWidth) return
    this.drawnWidth = width
    const isFirst = !this.page
    this.page ??= await this.file.document.getPage(this.number)
    const unscaled = this.page.getViewport({ scale: 1 })
    if (isFirst) this.setSize(unscaled)
    const sharp = (width / unscaled.width) * Math.max(devicePixelRatio, 1)
    const largest = Math.sqrt(MAX_CANVAS_PIXELS / (unscaled.width * unscaled.height))
    const viewport = this.page.getViewport({ scale: Math.min(sharp, largest) })
    const canvas = document.createElement('canvas')
    canvas.width = Math.floor(viewport.width)
    canvas.height = Math.floor(viewport.height)
    this.drawing?.cancel()
    if (this.drawnWidth !== width) return // somebody went on zooming, or away
    this.drawing = this.page.render({ canvas, viewport, annotationMode: this.file.library.AnnotationMode.ENABLE })
    // The former drawing stays in sight until the new one is there.
    if (!this.canvas) this.element.prepend(canvas)
    try {
      await this.drawing.promise
    } catch (error) {
      if ((error as Error).name === 'RenderingCancelledException') return
      throw error
    }
    if (this.canvas && this.canvas !== canvas) this.canvas.replaceWith(canvas)
    this.canvas = canvas
    this.element.style.setProperty('--total-scale-factor', String(width / unscaled.width))
    if (this.element.childElementCount === 1) await this.addText(this.page)
  }

  /** Gives its memory back. */
  clear() {
    this.drawing?.cancel()
    this.drawnWidth = 0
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
      textContentSource: page.streamTextContent(),
      container: text,
      viewport,
    }).render()
    for (const link of (await page.getAnnotations()) as Link[]) {
      if (link.subtype !== 'Link' || !(link.url || link.dest)) continue
      const [left, bottom, right, top] = link.rect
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
