import { goToImage, readLook, restoreLook } from 'src/imaging/pixels/looks'
import { addFile, closeViewport, loadImage, openViewport, resizeViewports } from 'src/imaging/pixels/toolkit'
import { VIEW_ACTIONS } from 'src/imaging/pixels/view-actions'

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

const drawing = {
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
  async follow(files: readonly number[][]) {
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
}
export type Drawing = typeof drawing
Object.assign(globalThis, { drawing })
