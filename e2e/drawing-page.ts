import { annotation } from '@cornerstonejs/tools'
import { i18n } from 'src/core/language/i18n'
import { ViewerMouseTool as Tool } from 'src/core/viewer/viewer-tools'
import { goToImage, readLook, readView, restoreLook, type View } from 'src/imaging/pixels/looks'
import { findOnPage } from 'src/imaging/pixels/places'
import { addFile, closeViewport, loadImage, openViewport, resizeViewports } from 'src/imaging/pixels/toolkit'
import { ImageTools, removeAnnotation } from 'src/imaging/pixels/tools'
import { VIEW_ACTIONS, zoomBy } from 'src/imaging/pixels/view-actions'
import { drawView } from 'src/panels/ViewerUiPanel/views/view-picture'
import english from 'src/texts/en.json'

/** An element of the page that shows the first of these images. */
async function show(imageIds: string[], width: number, height: number) {
  for (const id of imageIds) await loadImage(id, true)
  const element = document.body.appendChild(document.createElement('div'))
  Object.assign(element.style, { width: `${width}px`, height: `${height}px` })
  const [id] = imageIds
  const viewport = openViewport(id, element, () => undefined)
  await viewport.setStack(imageIds)
  const close = () => {
    closeViewport(id)
    element.remove()
  }
  return { element, viewport, close }
}
type Viewport = Awaited<ReturnType<typeof show>>['viewport']

/** Of the light part of what is drawn, from the middle in pixels of the page. */
async function findLight(viewport: Viewport): Promise<number[]> {
  viewport.render()
  await new Promise(requestAnimationFrame)
  const { width, height } = viewport.canvas
  const { data } = viewport.canvas.getContext('2d')!.getImageData(0, 0, width, height)
  const places = Array.from({ length: width * height }, (_, i) => i).filter(i => data[i * 4] > 200)
  const average = (find: (i: number) => number) => places.reduce((sum, i) => sum + find(i) + 0.5, 0) / places.length
  const [x, y] = [average(i => i % width) - width / 2, average(i => Math.floor(i / width)) - height / 2]
  return [x, y].map(value => Math.round(value / devicePixelRatio))
}

/** At every fourth pixel of the image, in its middle; nothing where that is out of sight. */
function readColours(viewport: Viewport, canvas: HTMLCanvasElement | OffscreenCanvas = viewport.canvas): number[][] {
  const toPage = findOnPage(viewport)
  const { width, height, data } = (canvas.getContext('2d') as CanvasRenderingContext2D).getImageData(
    0,
    0,
    canvas.width,
    canvas.height,
  )
  const [columns, rows] = viewport.getImageData().dimensions
  const places = Array.from({ length: Math.ceil(rows / 4) * Math.ceil(columns / 4) }, (_, i) => [
    (i % Math.ceil(columns / 4)) * 4 + 0.5,
    Math.floor(i / Math.ceil(columns / 4)) * 4 + 0.5,
  ])
  return places.map(([column, row]) => {
    const { x, y } = toPage.transformPoint({ x: column, y: row })
    const [left, top] = [x, y].map(at => Math.floor(at * devicePixelRatio))
    const isSeen = left >= 0 && top >= 0 && left < width && top < height
    return isSeen ? Array.from(data.slice((top * width + left) * 4, (top * width + left) * 4 + 3)) : []
  })
}

/** The same of a picture that somebody takes of it. */
async function readPicture(viewport: Viewport): Promise<number[][]> {
  const picture = await createImageBitmap((await drawView(viewport.element))!)
  const canvas = new OffscreenCanvas(picture.width, picture.height)
  canvas.getContext('2d')!.drawImage(picture, 0, 0)
  return readColours(viewport, canvas)
}

/** Each pixel of an image of 32 times 32 has a middle of its own in these. */
const [WIDTH, HEIGHT] = [200, 160]
const SETTLED_MS = 300

/** Of the mouse, at a place of an element. */
function press(element: HTMLElement, type: string, x: number, y: number) {
  const { left, top } = element.getBoundingClientRect()
  const place = { clientX: left + x, clientY: top + y, buttons: 1, bubbles: true }
  element.querySelector('canvas')!.dispatchEvent(new MouseEvent(type, place))
}

const readTexts = (element: HTMLElement) =>
  Array.from(element.querySelectorAll('svg text tspan'), line => line.textContent).join('\n')

/** Until Cornerstone has drawn what was changed. */
async function passFrames() {
  for (let i = 0; i < 2; i++) await new Promise(requestAnimationFrame)
}

/** However slow the machine is, what was to come a moment later waits for the function that it answers. */
function stopClock(): () => void {
  const { setTimeout: wait } = window
  const { now } = Date
  const [time, held] = [now(), [] as (() => void)[]]
  const hold = (act: () => void, ms = 0) => (ms && ms <= SETTLED_MS ? held.push(act) : wait(act, ms))
  Object.assign(window, { setTimeout: hold })
  Date.now = () => time
  return () => {
    Object.assign(window, { setTimeout: wait })
    Date.now = now
    for (const act of held) act()
  }
}

/** What stands beside the rectangles that somebody draws in each of these, once it changes no more. */
async function measure(viewports: readonly Viewport[]): Promise<string[]> {
  const ends = viewports.map(viewport => {
    const { element } = viewport
    const tools = new ImageTools({ getCount: () => 1, move: () => {}, askText: (_, answer) => answer('') })
    const leave = tools.use(viewport)
    tools.hold({ primary: Tool.AntnRectangle, secondary: null, auxiliary: null })
    press(element, 'mousedown', 60, 50)
    press(element, 'mousemove', 75, 60)
    press(element, 'mousemove', 100, 75)
    press(element, 'mouseup', 100, 75)
    return () => {
      leave()
      tools.destroy()
    }
  })
  const read = () => viewports.map(({ element }) => readTexts(element))
  let texts = read()
  for (let since = performance.now(); texts.includes('') || performance.now() - since < SETTLED_MS; ) {
    await new Promise(requestAnimationFrame)
    const before = texts
    texts = read()
    if (texts.some((text, i) => text !== before[i])) since = performance.now()
  }
  removeAnnotations()
  for (const end of ends) end()
  return texts
}

function removeAnnotations() {
  for (const { annotationUID } of annotation.state.getAllAnnotations()) removeAnnotation(annotationUID!)
}

i18n.setTexts('en', english)
let end = () => {}
let shown: Viewport | undefined
let take: (tool: Tool) => void = () => {}

const drawing = {
  /** Shows the images one after the other, up to the last one, with a tool for drawing on it. Answers its corner. */
  async open(files: readonly Uint8Array<ArrayBuffer>[], size: number, tool: Tool) {
    end()
    const ids = files.map(bytes => addFile(new Blob([bytes])))
    const { element, viewport, close } = await show(ids, size, size)
    const tools = new ImageTools({ getCount: () => ids.length, move: () => {}, askText: (_, answer) => answer('') })
    const leave = tools.use(viewport)
    take = next => tools.hold({ primary: next, secondary: null, auxiliary: null })
    take(tool)
    for (let i = 1; i < ids.length; i++) await goToImage(viewport, i)
    viewport.render()
    await new Promise(requestAnimationFrame)
    end = () => {
      removeAnnotations()
      leave()
      tools.destroy()
      close()
    }
    shown = viewport
    const { left, top } = element.getBoundingClientRect()
    return [left, top]
  },
  /** Another tool, for the same image without marks. */
  async take(tool: Tool) {
    removeAnnotations()
    shown!.render()
    await passFrames()
    take(tool)
  },
  /** What stands beside a line of 100 pixels when its author has turned to the image before at once, and comes back. */
  async drawInPassing() {
    const viewport = shown!
    const index = viewport.getCurrentImageIdIndex()
    const goOn = stopClock()
    press(viewport.element, 'mousedown', 50, 50)
    for (const x of [90, 120, 150]) {
      press(viewport.element, 'mousemove', x, 50)
      await passFrames()
    }
    press(viewport.element, 'mouseup', 150, 50)
    await goToImage(viewport, index - 1)
    goOn()
    await new Promise(resolve => setTimeout(resolve, SETTLED_MS))
    await goToImage(viewport, index)
    viewport.render()
    await passFrames()
    return readTexts(viewport.element)
  },
  /** The lightest colour in a picture of what is open, while it can't be seen. */
  async findHiddenLight() {
    const { element } = shown!
    element.style.visibility = 'hidden'
    const picture = await createImageBitmap((await drawView(element))!)
    const context = new OffscreenCanvas(picture.width, picture.height).getContext('2d')!
    context.drawImage(picture, 0, 0)
    const { data } = context.getImageData(0, 0, picture.width, picture.height)
    return data.reduce((most, value, i) => (i % 4 === 3 ? most : Math.max(most, value)), 0)
  },
  /**
   * Shows the first image of each pair, and does the same things to all of them on every device. Answers what is to be seen of
   * each pair after each step: the colours in the middle of some pixels of the image, what stands over it, and what is measured.
   */
  async follow(pairs: readonly (readonly [url: string, next: string])[]) {
    const tiles = await Promise.all(
      pairs.map(async pair => {
        const files = pair.map(async url => addFile(await (await fetch(url)).blob()))
        return show(await Promise.all(files), WIDTH, HEIGHT)
      }),
    )
    const viewports = tiles.map(({ viewport }) => viewport)
    const seen: Record<string, { colours: number[][]; view: View | null; text?: string }[]> = {}
    const steps: Record<string, (viewport: Viewport) => unknown> = {
      open: () => {},
      window: viewport => viewport.setProperties({ voiRange: { lower: 600, upper: 1800 } }),
      'the next in that window': viewport => goToImage(viewport, 1),
      'back, and invert': async viewport => {
        await goToImage(viewport, 0)
        VIEW_ACTIONS.CtrstInvert!(viewport)
      },
      'turn, mirror and enlarge': viewport => {
        VIEW_ACTIONS.MoveTurn90Right!(viewport)
        VIEW_ACTIONS.MoveFlipH!(viewport)
        zoomBy(1.5)(viewport)
      },
      reset: VIEW_ACTIONS.MiscReset!,
      'the next after a reset': viewport => goToImage(viewport, 1),
    }
    for (const [name, act] of Object.entries(steps)) {
      await Promise.all(viewports.map(act))
      for (const viewport of viewports) viewport.render()
      await new Promise(requestAnimationFrame)
      seen[name] = viewports.map(viewport => ({ colours: readColours(viewport), view: readView(viewport) }))
      if (name !== 'open' && !name.startsWith('turn')) continue
      const pictures = await Promise.all(viewports.map(readPicture))
      seen[`${name}, and take a picture`] = pictures.map((colours, i) => ({ colours, view: readView(viewports[i]) }))
      const texts = await measure(viewports)
      seen[`${name}, and measure`] = texts.map((text, i) => ({ colours: [], view: readView(viewports[i]), text }))
    }
    for (const { close } of tiles) close()
    return seen
  },

  /** The colours of an image at these places, each of its pixels drawn as one of the page. */
  async draw(url: string, places: readonly (readonly [x: number, y: number])[]) {
    const { viewport, close } = await show([addFile(await (await fetch(url)).blob())], 32, 32)
    viewport.render()
    await new Promise(requestAnimationFrame)
    const context = viewport.canvas.getContext('2d')!
    const colours = places.map(([x, y]) => Array.from(context.getImageData(x, y, 1, 1).data.slice(0, 3)))
    close()
    return colours
  },

  /** Where the light part of two images lies after each thing that can happen to them. */
  async place(files: readonly number[][]) {
    const ids = files.map(bytes => addFile(new Blob([new Uint8Array(bytes)])))
    const first = await show(ids, 400, 300)
    const opened = await findLight(first.viewport)
    const { focalPoint, position } = first.viewport.getCamera()
    const [from, to] = [first.viewport.canvasToWorld([0, 0]), first.viewport.canvasToWorld([30, 20])]
    const move = (point: readonly number[] = []) =>
      point.map((value, i) => value + from[i] - to[i]) as [number, number, number]
    first.viewport.setCamera({ focalPoint: move(focalPoint), position: move(position) })
    const moved = await findLight(first.viewport)
    VIEW_ACTIONS.MoveTurn90Right!(first.viewport)
    VIEW_ACTIONS.MoveFlipH!(first.viewport)
    const mirrored = await findLight(first.viewport)
    const look = readLook(first.viewport)
    first.close()

    const { element, viewport, close } = await show(ids, 400, 300)
    restoreLook(viewport, look)
    const restored = await findLight(viewport)
    Object.assign(element.style, { width: '800px', height: '600px' })
    const isResized = new Promise(resolve =>
      element.addEventListener('CORNERSTONE_IMAGE_RENDERED', resolve, { once: true }),
    )
    resizeViewports()
    await isResized
    const enlarged = await findLight(viewport)
    VIEW_ACTIONS.MiscReset!(viewport)
    await goToImage(viewport, 1)
    const next = await findLight(viewport)
    close()
    return { opened, moved, mirrored, restored, enlarged, next }
  },

  /** How large an image is, in per cent, once its tile has got another shape while a drawing was due, as in a film. */
  async reshape(file: readonly number[]) {
    const id = addFile(new Blob([new Uint8Array(file)]))
    const { element, viewport, close } = await show([id], 400, 300)
    Object.assign(element.style, { width: '200px', height: '600px' })
    const goOn = stopClock()
    resizeViewports()
    viewport.render()
    goOn()
    await passFrames()
    const { zoom } = readView(viewport)!
    close()
    return zoom
  },
}
export type Drawing = typeof drawing
Object.assign(globalThis, { drawing })
