/*
 * Draws DICOM files with nothing but Cornerstone's stack viewport, and puts an object on the
 * global scope through which a script can time it. The file chooser fills the list of files,
 * ordered by the number in their names. Two methods then answer milliseconds and tidy up after
 * themselves, while the third leaves the viewport open and ties it to the wheel. They share one
 * engine, one element and one viewport id, so files have to be chosen first and one call must end
 * before the next begins.
 */
import { cache, Enums, init, RenderingEngine, type StackViewport } from '@cornerstonejs/core'
import { init as initLoader, wadouri } from '@cornerstonejs/dicom-image-loader'

init()
initLoader({ maxWebWorkers: Math.min(navigator.hardwareConcurrency, 7), useLegacyMetadataProvider: true })

const engine = new RenderingEngine('bare')
const element = document.body.appendChild(Object.assign(document.createElement('div'), { id: 'screen' }))

/** Until the next image is drawn. */
const waitForImage = () =>
  new Promise<void>(resolve => {
    element.addEventListener(Enums.Events.IMAGE_RENDERED, () => resolve(), { once: true })
  })

/** Cornerstone alone, with files that lie ready. */
const bare = {
  files: [] as File[],

  /** Milliseconds until the first of the files is drawn, in an element of this size. */
  async open(width: number, height: number) {
    Object.assign(element.style, { width: `${width}px`, height: `${height}px` })
    const start = performance.now()
    engine.enableElement({ viewportId: 'bare', element, type: Enums.ViewportType.STACK })
    const viewport = engine.getViewport('bare') as StackViewport
    await viewport.setStack([wadouri.fileManager.add(this.files[0])])
    // The listener has to stand before the image is rendered: an event that came earlier would go
    // unheard, and the promise would stay pending.
    const isDrawn = waitForImage()
    viewport.render()
    await isDrawn
    const time = performance.now() - start
    engine.disableElement('bare')
    // Images left in the cache would make the next measurement shorter, as they would not have to
    // be decoded again.
    cache.purgeCache()
    return time
  },

  /** Milliseconds for going through all of them. */
  async scroll(width: number, height: number) {
    Object.assign(element.style, { width: `${width}px`, height: `${height}px` })
    engine.enableElement({ viewportId: 'bare', element, type: Enums.ViewportType.STACK })
    const viewport = engine.getViewport('bare') as StackViewport
    const ids = this.files.map(file => wadouri.fileManager.add(file))
    await viewport.setStack(ids)
    // The clock starts after the stack is set, so only the steps from the second file on count:
    // 100 files give 99 steps, a single file none.
    const start = performance.now()
    for (let i = 1; i < ids.length; i++) {
      const isDrawn = waitForImage()
      await viewport.setImageIdIndex(i)
      viewport.render()
      await isDrawn
    }
    const time = performance.now() - start
    engine.disableElement('bare')
    cache.purgeCache()
    return time
  },

  /** Shows the first of the files, and from then on the next one with each notch of the wheel. */
  async turn(width: number, height: number) {
    Object.assign(element.style, { width: `${width}px`, height: `${height}px` })
    engine.enableElement({ viewportId: 'bare', element, type: Enums.ViewportType.STACK })
    const viewport = engine.getViewport('bare') as StackViewport
    const isDrawn = waitForImage()
    await viewport.setStack(this.files.map(file => wadouri.fileManager.add(file)))
    viewport.render()
    await isDrawn
    element.addEventListener('wheel', event => {
      event.preventDefault()
      // A deltaY of 100 goes one image on, and -200 goes two back.
      viewport.scroll(event.deltaY / 100)
    })
  },
}
export type Bare = typeof bare
Object.assign(globalThis, { bare })

const chooser = Object.assign(document.createElement('input'), { type: 'file', id: 'files', webkitdirectory: true })
chooser.addEventListener('change', () => {
  // Leaves out the first two characters and compares the rest as a number, so that ab10 comes
  // after ab9, which it would not as text.
  const number = ({ name }: File) => Number(name.slice(2))
  bare.files = [...chooser.files!].sort((a, b) => number(a) - number(b))
})
document.body.append(chooser)
