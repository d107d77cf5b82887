/** A difference in per cent that is less than a pixel on any screen. */
const UNSEEN = 0.01

/**
 * Knows where the pictures of a call belong. They stay where they are on the page and are only moved over the places that
 * the tiles keep for them: taken out and put in again, a picture would stand still for a moment.
 */
export class VideoSlots {
  private layer: HTMLElement | null = null
  private readonly slots = new Map<string, HTMLElement>()
  private readonly surfaces = new Map<string, HTMLElement>()
  private frame = 0
  private readonly observer = new ResizeObserver(() => this.place())

  start() {
    // On the way down: a list that scrolls tells nobody above it.
    addEventListener('scroll', this.schedule, true)
    addEventListener('resize', this.schedule)
    return () => {
      removeEventListener('scroll', this.schedule, true)
      removeEventListener('resize', this.schedule)
      cancelAnimationFrame(this.frame)
      this.observer.disconnect()
    }
  }

  readonly setLayer = (element: HTMLElement | null) => {
    if (!element) return
    this.layer = element
    this.observer.observe(element)
    return () => {
      this.layer = null
      this.observer.unobserve(element)
    }
  }

  /** The place that a tile keeps. Of two for one stream the later one holds. */
  addSlot(key: string, element: HTMLElement) {
    this.slots.set(key, element)
    this.observer.observe(element)
    this.schedule()
    return () => {
      if (this.slots.get(key) === element) this.slots.delete(key)
      this.observer.unobserve(element)
      this.schedule()
    }
  }

  /** What carries a picture. */
  addSurface(key: string, element: HTMLElement) {
    this.surfaces.set(key, element)
    this.schedule()
    return () => {
      if (this.surfaces.get(key) === element) this.surfaces.delete(key)
    }
  }

  private readonly schedule = () => {
    this.frame ||= requestAnimationFrame(this.place)
  }

  readonly place = () => {
    cancelAnimationFrame(this.frame)
    this.frame = 0
    if (!this.layer) return
    const area = this.layer.getBoundingClientRect()
    // All is read before anything is written: the page is laid out once.
    const places = [...this.surfaces].map(([key, surface]) => ({
      surface,
      box: this.slots.get(key)?.getBoundingClientRect(),
    }))
    for (const { surface, box } of places) {
      const isSeen = Boolean(box?.width && box.height)
      surface.style.visibility = isSeen ? 'visible' : 'hidden'
      if (!box || !isSeen) continue
      // Parts of the whole: while the panel grows, the pictures grow with it and nothing has to be written.
      const numbers = {
        left: (box.left - area.left) / area.width,
        top: (box.top - area.top) / area.height,
        width: box.width / area.width,
        height: box.height / area.height,
      }
      for (const [name, part] of Object.entries(numbers) as [keyof typeof numbers, number][]) {
        const percent = part * 100
        if (Math.abs(percent - parseFloat(surface.style[name])) < UNSEEN) continue
        surface.style[name] = `${percent}%`
      }
    }
  }
}
