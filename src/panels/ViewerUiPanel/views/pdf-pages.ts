/*
 * Shows PDF files as one scrolling column of pages and has only those near sight drawn. Opening
 * draws the first page before the others are added, then starts the observers and appends the
 * remaining files in turn. An intersection observer keeps the set of near pages and clears those
 * that leave it. Scrolling, resizing and zooming redraw that set after a short delay, while a zoom
 * changes the layout and the scroll position at once. One abort signal ends the opening and the
 * listeners, so an instance can't be opened again once destroyed.
 */
import type { PDFDocumentProxy } from 'pdfjs-dist'
import { createDrawing } from 'src/storage/media/canvas'
import { openPdf } from 'src/storage/media/pdf-file'
import { MediaService } from 'src/storage/media-service'
import { PdfPage } from './pdf-page'

const ZOOM_STEP = 0.25
const MAX_SCALE = 10
const WHEEL_SPEED = 0.01
const REDRAW_DELAY_MS = 150

type Events = {
  openUrl(url: string): unknown
  onFirstPage(): void
  /** The pages in the document, and the one that is read. */
  onPage(page: number, count: number): void
  onFailure(error: unknown): void
}

/** A document whose pages lie one below the other in an element that scrolls. Only those near sight are drawn. */
export class PdfPages {
  private readonly ending = new AbortController()
  private readonly pages: PdfPage[] = []
  private readonly byElement = new Map<Element, PdfPage>()
  private readonly near = new Set<PdfPage>()
  private watcher: IntersectionObserver | undefined
  private resizing: ResizeObserver | undefined
  private redrawTimer: ReturnType<typeof setTimeout> | undefined
  /** Compared with the width of the tile; so it outlives a change of that width. */
  private zoom = 1
  /**
   * The width at scale 1 of the first page of the first file. The scale of all files is counted
   * from it.
   */
  private pageWidth = 1
  /**
   * 0 while fewer than two fingers are down.
   */
  private fingerDistance = 0

  constructor(
    private readonly container: HTMLElement,
    private readonly events: Events,
  ) {}

  /** Several documents stand one below the other. */
  async open([first, ...others]: readonly string[]): Promise<void> {
    const { signal } = this.ending
    try {
      const pages = await this.openFile(first)
      if (!pages) return
      this.container.append(pages[0].element)
      await pages[0].draw(this.container.getBoundingClientRect())
      if (signal.aborted) return
      this.events.onFirstPage()
      this.watch()
      // Must follow watch(), because addPages() hands the elements to the observer. The first page
      // is in the container already; appending it again leaves it there once.
      this.addPages(pages)
      // One file after the other, which keeps their order in the column.
      for (const url of others) this.addPages((await this.openFile(url)) ?? [])
    } catch (error) {
      if (!signal.aborted) this.events.onFailure(error)
    }
  }

  private async openFile(url: string): Promise<PdfPage[] | null> {
    const { signal } = this.ending
    const file = await openPdf(url, signal, this.events.onFailure)
    const first = await file?.document.getPage(1)
    if (!file || !first || signal.aborted) return null
    const size = first.getViewport({ scale: 1 })
    if (!this.pages.length) this.pageWidth = size.width
    // It reads the pages that are declared further down, which works because it runs only on a
    // click. A destination counts within its own file, not within the whole column.
    const openLink: ConstructorParameters<typeof PdfPage>[3] = ({ url: address, dest }) => {
      if (address) this.events.openUrl(address)
      else this.goTo(file.document, pages, dest).catch(error => console.warn('A link leads nowhere', error))
    }
    const makePage = (_: unknown, index: number) => new PdfPage(file, index + 1, size, openLink)
    // The elements are made without loading their pages. They borrow the size of the first page,
    // so the scroll bar is only about right until they are drawn.
    const pages = Array.from({ length: file.document.numPages }, makePage)
    return pages
  }

  private addPages(pages: readonly PdfPage[]) {
    if (this.ending.signal.aborted) return
    this.pages.push(...pages)
    this.container.append(...pages.map(({ element }) => element))
    for (const page of pages) {
      this.byElement.set(page.element, page)
      this.watcher?.observe(page.element)
    }
    this.tellPage()
  }

  private watch() {
    // The margin counts a page as near up to one container height above or below the sight.
    this.watcher = new IntersectionObserver(
      entries => {
        for (const { target, isIntersecting } of entries) {
          // Present for each target, since addPages() fills the map before it observes the
          // element.
          const page = this.byElement.get(target)!
          if (isIntersecting) this.near.add(page)
          else if (this.near.delete(page)) page.clear()
        }
        void this.drawNear()
      },
      { root: this.container, rootMargin: '100% 0px' },
    )
    this.resizing = new ResizeObserver(() => this.redrawSoon())
    this.resizing.observe(this.container)
    const { signal } = this.ending
    const redraw = () => this.redrawSoon()
    this.container.addEventListener('scroll', this.tellPage, { passive: true, signal })
    this.container.addEventListener('scroll', redraw, { passive: true, signal })
    // Not passive, as the handler must be able to prevent the browser's own zoom.
    this.container.addEventListener('wheel', this.turnWheel, { passive: false, signal })
    this.container.addEventListener('touchmove', this.pinch, { passive: false, signal })
    this.container.addEventListener('touchend', this.pinch, { signal })
  }

  private readonly tellPage = () => {
    const middle = this.container.scrollTop + this.container.clientHeight / 2
    // The page read is the last one that begins at or above the middle. With tops at 0, 1,000 and
    // 2,000, a scroll position of 700 and a height of 800, the middle is 1,100: page 2.
    const index = this.pages.findLastIndex(({ element }) => element.offsetTop <= middle)
    this.events.onPage(Math.max(index, 0) + 1, this.pages.length)
  }

  /** Those in sight first. */
  private async drawNear() {
    const sight = this.container.getBoundingClientRect()
    const middle = this.container.scrollTop + this.container.clientHeight / 2
    const distance = ({ element }: PdfPage) => Math.abs(element.offsetTop + element.clientHeight / 2 - middle)
    for (const page of [...this.near].sort((a, b) => distance(a) - distance(b))) {
      if (this.ending.signal.aborted) return
      // Earlier pages take time, and this one may have left the set since the list was sorted. A
      // failure is only logged, so the pages after it still get their turn.
      if (this.near.has(page)) await page.draw(sight).catch(error => console.warn('A page can’t be drawn', error))
    }
  }

  private redrawSoon() {
    clearTimeout(this.redrawTimer)
    this.redrawTimer = setTimeout(() => void this.drawNear(), REDRAW_DELAY_MS)
  }

  private async goTo(file: PDFDocumentProxy, pages: readonly PdfPage[], dest: unknown) {
    // A destination is a name to look up, or a list that begins with a page index or a reference
    // to a page.
    const place = typeof dest === 'string' ? await file.getDestination(dest) : (dest as unknown[])
    const [page] = place ?? []
    const index = typeof page === 'number' ? page : await file.getPageIndex(page as never)
    // Kept within the file: index 12 of 10 pages leads to the last one.
    pages[Math.min(Math.max(index, 0), pages.length - 1)].element.scrollIntoView({ block: 'start' })
  }

  /** The scale of its pages, which have a size of their own. */
  private get scale() {
    // A container 600 wide, a page of 500 and a zoom of 2 give 2.4.
    return (this.container.clientWidth / this.pageWidth) * this.zoom
  }
  readonly zoomIn = () => this.zoomBy((this.scale + ZOOM_STEP) / this.scale)
  readonly zoomOut = () => {
    // At one step or less, another step would bring the scale to zero or below.
    if (this.scale > ZOOM_STEP) this.zoomBy((this.scale - ZOOM_STEP) / this.scale)
  }

  /** Around a point of the page that keeps its place; else around the middle. */
  private zoomBy(factor: number, at?: { clientX: number; clientY: number }) {
    const { container } = this
    const { left, top } = container.getBoundingClientRect()
    const x = at ? at.clientX - left : container.clientWidth / 2
    const y = at ? at.clientY - top : container.clientHeight / 2
    // The point's distance from the start of the content grows by the factor, its distance from
    // the container's edge stays. Scrolled to 1,000 with the point at 200, a factor of 1.5 gives
    // 1,200 * 1.5 - 200 = 1,600.
    const place = { left: (container.scrollLeft + x) * factor - x, top: (container.scrollTop + y) * factor - y }
    this.zoom *= factor
    // Before scrollTo(), which can't go beyond the size that the content has at that moment.
    container.style.setProperty('--zoom', String(this.zoom))
    container.scrollTo(place)
    this.redrawSoon()
  }

  /** Two fingers on a touchpad turn the wheel with the control key. */
  private readonly turnWheel = (event: WheelEvent) => {
    if (!event.ctrlKey) return
    event.preventDefault()
    // The exponential makes equal turns cancel out: a delta of -10 gives about 1.105, +10 about
    // 0.905, and their product is 1.
    this.zoomWithin(Math.exp(-event.deltaY * WHEEL_SPEED), event)
  }

  private readonly pinch = (event: TouchEvent) => {
    const [first, second] = event.touches
    if (!second) {
      this.fingerDistance = 0
      return
    }
    event.preventDefault()
    const distance = Math.hypot(first.clientX - second.clientX, first.clientY - second.clientY)
    // The first move with two fingers only notes their distance. After that, going from 100 to 120
    // zooms by 1.2.
    if (this.fingerDistance) this.zoomWithin(distance / this.fingerDistance, first)
    this.fingerDistance = distance
  }

  private zoomWithin(factor: number, at: { clientX: number; clientY: number }) {
    // Limits the result, not the factor: at scale 8, a factor of 2 becomes 10 / 8 = 1.25.
    const scale = Math.min(Math.max(this.scale * factor, ZOOM_STEP), MAX_SCALE)
    this.zoomBy(scale / this.scale, at)
  }

  /** What is in sight, as sharp as it is there. */
  readonly takeScreenshot = async (): Promise<Blob | null> => {
    const { clientWidth, clientHeight } = this.container
    const area = this.container.getBoundingClientRect()
    const ground = getComputedStyle(this.container.parentElement!).backgroundColor
    const drawing = createDrawing(clientWidth * devicePixelRatio, clientHeight * devicePixelRatio, ground)
    if (!drawing) return null
    drawing.context.scale(devicePixelRatio, devicePixelRatio)
    // In document order, so a page's detail lands on top of its whole drawing. What reaches beyond
    // the container is cut off by the edge of the picture.
    for (const canvas of this.container.querySelectorAll('canvas')) {
      const { left, top, width, height } = canvas.getBoundingClientRect()
      drawing.context.drawImage(canvas, left - area.left, top - area.top, width, height)
    }
    return MediaService.getBlobFromCanvas(drawing.canvas)
  }

  destroy() {
    this.ending.abort()
    clearTimeout(this.redrawTimer)
    this.watcher?.disconnect()
    this.resizing?.disconnect()
    for (const page of this.near) page.clear()
    this.container.replaceChildren()
  }
}
