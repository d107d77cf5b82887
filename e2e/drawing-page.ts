import { addFile, closeViewport, loadImage, openViewport } from 'src/imaging/toolkit'

const drawing = {
  /** The colours of an image at these places, each of its pixels drawn as one of the page. */
  async draw(url: string, places: readonly (readonly [x: number, y: number])[]) {
    const imageId = addFile(await (await fetch(url)).blob())
    await loadImage(imageId, true)
    const element = document.body.appendChild(document.createElement('div'))
    Object.assign(element.style, { width: '32px', height: '32px' })
    const viewport = openViewport(imageId, element, () => undefined)
    await viewport.setStack([imageId])
    viewport.render()
    await new Promise(requestAnimationFrame)
    const context = viewport.canvas.getContext('2d')!
    const colours = places.map(([x, y]) => Array.from(context.getImageData(x, y, 1, 1).data.slice(0, 3)))
    closeViewport(imageId)
    element.remove()
    return colours
  },
}
export type Drawing = typeof drawing
Object.assign(globalThis, { drawing })
