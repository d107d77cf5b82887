import { autorun } from 'mobx'
import { beforeEach, expect, test, vi } from 'vitest'
import { TileName } from 'src/core/viewer/viewer-sources'
import { CsDicomRendererStore } from './cs-dicom-renderer-store'

/** Images that are being read, in the order in which they were asked for; the test ends each. */
const reading = new Map<string, { promise: Promise<void>; succeed: () => void; fail: () => void }>()
const loaded = new Set<string>()
const drawn: number[] = []
/** How many images fit into the memory. */
let room = Infinity
/** Somebody draws something on the image that the newest tile shows. */
let addMark = (_id: string) => {}
/** What Cornerstone can't read again. */
const lost = new Set<string>()
/** Until it ends, Cornerstone is busy with an image. */
let drawing = Promise.resolve()
/** What Cornerstone does when the page is drawn next. */
let drawPage = () => {}

/** What Cornerstone shows, and from which stack. */
let shown = ''
let stack: string[] = []
/**
 * The place is noted before the wait, so a test can see that drawing has begun while `drawing`
 * still holds it up. A lost image leaves `shown` as it was.
 */
async function show(index: number) {
  if (!lost.has(stack[index])) shown = stack[index]
  drawn.push(index)
  await drawing
}

// Vitest lifts these calls above the imports, so a factory may run before the variables above have
// their values. They are touched inside the functions alone, which run later.
vi.mock('src/imaging/pixels/toolkit', () => {
  let files = 0
  return {
    LOADING_AHEAD: 2,
    addFile: () => `${files++}`,
    // Frames count from 1: the image at place 0 of file "0" is "0-1".
    getFrameId: (id: string, frame: number) => `${id}-${frame}`,
    // Images on their way count as well: with room for 40, 38 loaded and 2 being read leave none.
    hasRoom: () => loaded.size + reading.size < room,
    isLoaded: (id: string) => loaded.has(id),
    loadImage(id: string) {
      if (loaded.has(id)) return Promise.resolve()
      const known = reading.get(id)
      // Who asks for an image that is on its way gets the same promise, so it stands in `reading`
      // once.
      if (known) return known.promise
      let settle!: { resolve: () => void; reject: (reason: Error) => void }
      const promise = new Promise<void>((resolve, reject) => (settle = { resolve, reject }))
      // The entry goes before the promise settles: whoever asks again after a failure starts a new
      // read.
      const end = (finish: () => void) => () => (reading.delete(id), finish())
      reading.set(id, {
        promise,
        succeed: end(() => (loaded.add(id), settle.resolve())),
        fail: end(() => settle.reject(new Error('Damaged'))),
      })
      return promise
    },
    freeImages: (ids: string[]) => ids.forEach(id => loaded.delete(id)),
    removeFiles() {},
    openViewport: (_: string, __: unknown, onDrawn: () => void) => ({
      setStack(ids: string[], index: number) {
        stack = ids
        return show(index)
      },
      // The id serves as the data set too, and `readImageFacts` below turns it into the patient's
      // name. A name thus tells which image the facts come from.
      getCornerstoneImage: () => ({ imageId: shown, data: shown }),
      // Nothing is drawn here: the callback is kept until the test calls `drawPage`, which lets
      // the store go on with the other images.
      render: () => void (drawPage = onDrawn),
    }),
    drawAtOnce: (viewport: { render(): void }) => viewport.render(),
    closeViewport() {},
  }
})

vi.mock('src/imaging/pixels/looks', () => ({
  goToImage: (_: unknown, index: number) => show(index),
  readView: () => null,
  readLook: () => ({}),
  restoreLook() {},
}))

vi.mock('src/imaging/pixels/image-facts', () => ({ readImageFacts: (patientName: string) => ({ patientName }) }))
vi.mock('src/imaging/pixels/sight', () => ({}))
vi.mock('src/imaging/pixels/tools', () => ({
  ImageTools: class {
    hold() {}
    use = () => () => {}
    stop() {}
    destroy() {}
  },
  watchAnnotations(_: string, { onAdd }: { onAdd: typeof addMark }) {
    addMark = onAdd
    return () => {}
  },
}))

beforeEach(() => {
  for (const list of [reading, loaded, lost]) list.clear()
  drawn.length = 0
  room = Infinity
  drawing = Promise.resolve()
})

function openSeries(count: number) {
  const onNothing = vi.fn()
  const store = new CsDicomRendererStore([{ content: new Blob(), frames: count }], onNothing)
  // Adding the tile loads image 0, and the container below asks for it again; both share one read.
  store.addViewport(TileName.Tile1)
  const viewport = store.oViewports.get(TileName.Tile1)!
  viewport.updateContainer({} as HTMLDivElement)
  const get = (index: number) => reading.get(store.imageIds[index])
  const list = () => [...reading.keys()].map(id => store.imageIds.indexOf(id))
  return { store, viewport, get, list, onNothing }
}

test('a jump asks for its image at once, and one that comes later than it does not jump back', async () => {
  const { viewport, get, list } = openSeries(300)
  expect(list()).toEqual([0])
  get(0)!.succeed()
  await vi.waitFor(() => expect(drawn).toEqual([0]))
  expect(list()).toEqual([]) // nothing takes time from the first image until it is drawn
  drawPage()
  await vi.waitFor(() => expect(list()).toEqual([1, 2]))

  const slow = viewport.updateStackIndex(5)
  const jump = viewport.updateStackIndex(250)
  // What somebody asks for isn't counted among the two that load ahead, so 5 and 250 needn't wait
  // for 1 and 2 to end.
  expect(list()).toEqual([1, 2, 5, 250])
  get(250)!.succeed()
  await jump
  // The jump to 250 was the later request and has been answered, so 5 is kept in memory but not
  // drawn.
  get(5)!.succeed()
  await slow
  expect(drawn).toEqual([0, 250])
  expect(list()).toEqual([1, 2])
  // What was on its way ends; what follows is near the place where somebody is now.
  get(1)!.succeed()
  await vi.waitFor(() => expect(list()).toEqual([2, 251]))
})

test('an image that never comes keeps no others away from who has gone on to another one', async () => {
  const { viewport, get, list } = openSeries(300)
  get(0)!.succeed()
  await vi.waitFor(() => expect(drawn).toEqual([0]))
  drawPage()
  await vi.waitFor(() => expect(list()).toEqual([1, 2]))
  void viewport.updateStackIndex(5)
  const jump = viewport.updateStackIndex(250)
  get(250)!.succeed()
  await jump
  get(1)!.succeed()
  // Image 5 is still awaited, but no tile stands at it any more, so it doesn't stop 251 from
  // loading ahead.
  await vi.waitFor(() => expect(list()).toEqual([2, 5, 251]))
})

test('a damaged image is told by its place, tried again when somebody comes back, and only all of them are a failure', async () => {
  vi.spyOn(console, 'warn').mockReturnValue()
  const { store, viewport, get, onNothing } = openSeries(2)
  get(0)!.fail()
  await vi.waitFor(() => expect([...store.oFailed]).toEqual([0]))
  // Nothing was drawn, yet the failure of the first image lets the others load. Until that happens
  // `get(1)` is undefined, the call throws and `waitFor` tries again.
  await vi.waitFor(() => get(1)!.succeed())
  await viewport.updateStackIndex(1)
  const again = viewport.updateStackIndex(0)
  get(0)!.succeed()
  await again
  expect([...store.oFailed]).toEqual([])
  expect(drawn).toEqual([1, 0])
  expect(onNothing).not.toHaveBeenCalled()

  const broken = openSeries(1)
  broken.get(0)!.fail()
  // Both requests for image 0 fail, but the second changes nothing in `oFailed`, so the failure is
  // told once.
  await vi.waitFor(() => expect(broken.onNothing).toHaveBeenCalledOnce())
  store.destroy()
  expect(loaded.size).toBe(0)
})

test('a file of which nothing can be read is not read once more for the order of its images', async () => {
  vi.spyOn(console, 'warn').mockReturnValue()
  const [onNothing, findOrder] = [vi.fn(), vi.fn(async () => [])]
  const store = new CsDicomRendererStore([{ content: new Blob(), frames: 1 }], onNothing, findOrder)
  const loading = store.load(0)
  reading.get(store.imageIds[0])!.fail()
  await loading
  // `load` goes on to the ordering step before it ends, so a call of `findOrder` would be counted
  // by now.
  expect([onNothing, findOrder].map(({ mock }) => mock.calls.length)).toEqual([1, 0])
})

test('with a full memory, only images nearer than those that are there load ahead, and each but once', async () => {
  room = 40
  const { store, viewport, list } = openSeries(300)
  /** Lets everything be read that is asked for, until nothing more is. */
  const readAll = async () => {
    const read: number[] = []
    do {
      read.push(...list())
      for (const { succeed } of [...reading.values()]) succeed()
      // What is read may make the store put something off: it is done before the second of these.
      for (let turn = 0; turn < 2; turn++) await new Promise(resolve => setTimeout(resolve))
    } while (reading.size)
    return read
  }
  const listLoaded = () => [...loaded].map(id => store.imageIds.indexOf(id)).sort((a, b) => a - b)

  await readAll()
  drawPage()
  expect((await readAll()).length).toBeLessThan(45)
  void viewport.updateStackIndex(100)
  await readAll()
  const there = listLoaded()
  // A precision of -1 allows a difference below 5: the first must lie between 75 and 85, the last
  // between 115 and 125. The images around place 0 have thus left the memory.
  expect([there[0], there.at(-1)]).toEqual([expect.closeTo(80, -1), expect.closeTo(120, -1)])
  const read: number[] = []
  for (let index = 101; index <= 110; index++) {
    void viewport.updateStackIndex(index)
    read.push(...(await readAll()))
  }
  // Ten steps read nine images, in order and without repeats: if 120 was the last one there, these
  // are 121 to 129.
  expect(read).toEqual(Array.from({ length: 9 }, (_, i) => there.at(-1)! + 1 + i))
})

test('once the images are in order, the name beside the first one is its own', async () => {
  const files = [new Blob(['b']), new Blob(['a'])].map(content => ({ content, frames: 1 }))
  let putInOrder = () => {}
  // The same file objects come back, so their contents keep their names and the ids only change
  // places: [b, a] becomes [a, b].
  const order = new Promise<typeof files>(resolve => (putInOrder = () => resolve(files.toReversed())))
  const store = new CsDicomRendererStore(files, vi.fn(), () => order)
  store.addViewport(TileName.Tile1)
  const viewport = store.oViewports.get(TileName.Tile1)!
  viewport.updateContainer({} as HTMLDivElement)
  const [b, a] = store.imageIds
  const names: (string | undefined)[] = []
  const stop = autorun(() => names.push(viewport.cFacts?.patientName))
  reading.get(b)!.succeed()
  await vi.waitFor(() => expect(names.at(-1)).toBe(b))

  drawPage()
  await vi.waitFor(() => reading.get(a)!.succeed())
  putInOrder()
  await vi.waitFor(() => expect(names.at(-1)).toBe(a))
  stop()
})

test('a tile that leaves the page while its image is drawn, and comes back, has it again', async () => {
  let end = () => {}
  drawing = new Promise(resolve => (end = resolve))
  const { viewport, get } = openSeries(2)
  get(0)!.succeed()
  await vi.waitFor(() => expect(drawn).toEqual([0]))
  // Leaving must also clear the request that is still being drawn. Otherwise the new viewport
  // would take itself for busy and never start its own drawing.
  viewport.updateContainer({} as HTMLDivElement)()
  viewport.updateContainer({} as HTMLDivElement)
  await vi.waitFor(() => expect(drawn).toEqual([0, 0]))
  end()
  await vi.waitFor(() => expect(viewport.oShownIndex).toBe(0))
})

test('what is drawn while the next image is on its way belongs to the one that is seen', async () => {
  const { viewport, get } = openSeries(3)
  get(0)!.succeed()
  await vi.waitFor(() => expect(viewport.oShownIndex).toBe(0))
  void viewport.updateStackIndex(2)
  addMark('arrow')
  // The tile already wants place 2 but still shows 0, and the mark belongs to what is shown.
  expect(viewport.oAnnotations.get('arrow')).toEqual({ stackIndex: 0, saved: false })
})

test('no image stands in the place of another one that is gone', async () => {
  const { store, viewport, get } = openSeries(3)
  get(0)!.succeed()
  await vi.waitFor(() => expect(viewport.oShownIndex).toBe(0))
  lost.add(store.imageIds[2])
  const jump = viewport.updateStackIndex(2)
  // Reading succeeds, but `show` keeps image 0. The store notices that the ids differ and marks
  // place 2 as failed instead of showing 0 under its number.
  get(2)!.succeed()
  await jump
  expect([viewport.oShownIndex, viewport.cIsBroken]).toEqual([0, true])
})

test('an image that turns out to be damaged is told by the place that it has by then', async () => {
  vi.spyOn(console, 'warn').mockReturnValue()
  const { store, get } = openSeries(3)
  const [first, ...others] = store.imageIds
  get(0)!.succeed()
  await vi.waitFor(() => expect(store.oLoadedCount).toBe(1))
  drawPage()
  await vi.waitFor(() => expect(reading.size).toBe(2))
  // Taken before the images are rearranged: afterwards `get(1)` would find the other image.
  const { fail } = get(1)!
  store.arrange([first, ...others.toReversed()])
  fail()
  // The order is now first, third, second, so the image that was asked for at place 1 fails at
  // place 2.
  await vi.waitFor(() => expect([...store.oFailed]).toEqual([2]))
})
