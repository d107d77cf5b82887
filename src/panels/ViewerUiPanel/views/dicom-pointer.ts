import type { PointerEvent } from 'react'
import type { CsRendererViewportStore } from 'src/stores/viewer/cs-renderer-viewport-store'

type Point = { x: number; y: number }
type Drag = (viewport: CsRendererViewportStore, x: number, y: number) => void

/** So many pixels go through all that an image holds between black and white. */
const WHOLE_WINDOW_PX = 1000
/** A finger goes on by one image after so many pixels. */
const SCROLL_PX = 12

const move: Drag = (viewport, x, y) => viewport.moveBy(x, y)
const zoom: Drag = (viewport, _, y) => viewport.zoomBy(Math.exp(-y / 200))
const window: Drag = (viewport, x, y) => viewport.windowBy(x / WHOLE_WINDOW_PX, y / WHOLE_WINDOW_PX)

/** By the button that is held: the main one, the wheel and the other one. */
const MOUSE: readonly Drag[] = [window, move, zoom]

/** What pointers do on an image: a mouse by its buttons, one finger scrolls, two enlarge and move. */
export class DicomPointer {
  private readonly held = new Map<number, Point>()
  private drag: Drag | undefined
  private rest = 0

  constructor(private readonly viewport: CsRendererViewportStore) {}

  readonly press = (event: PointerEvent) => {
    event.currentTarget.setPointerCapture(event.pointerId)
    this.held.set(event.pointerId, { x: event.clientX, y: event.clientY })
    this.drag = event.pointerType === 'touch' ? this.scroll : MOUSE[event.button]
    this.rest = 0
  }

  readonly move = ({ pointerId, clientX, clientY }: PointerEvent) => {
    const last = this.held.get(pointerId)
    if (!last) return
    const now = { x: clientX, y: clientY }
    this.held.set(pointerId, now)
    const other = [...this.held].find(([id]) => id !== pointerId)?.[1]
    if (!other) return this.drag?.(this.viewport, now.x - last.x, now.y - last.y)
    const distance = (point: Point) => Math.hypot(point.x - other.x, point.y - other.y)
    this.viewport.zoomBy(distance(now) / (distance(last) || 1))
    move(this.viewport, (now.x - last.x) / 2, (now.y - last.y) / 2)
  }

  readonly release = ({ pointerId }: PointerEvent) => {
    this.held.delete(pointerId)
    this.drag = undefined // the finger that is left would scroll by accident
  }

  private readonly scroll: Drag = (viewport, _, y) => {
    this.rest += y
    const steps = Math.trunc(this.rest / SCROLL_PX)
    this.rest -= steps * SCROLL_PX
    if (steps) void viewport.updateStackIndex(viewport.oStackIndex + steps)
  }
}
