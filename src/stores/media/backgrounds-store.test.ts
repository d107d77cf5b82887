/*
 * Checks which entries of a catalogue survive, and how choosing, adding and renewing backgrounds
 * behave when steps overlap or a file is gone. The store runs against a set of names in place of
 * the file database, and fetch is replaced where a test has to decide which answer arrives first.
 */
import { afterEach, expect, it, vi } from 'vitest'
import type { SessionStore } from '../session/session-store'
import { checkCatalogue } from './background-catalogue'
import { BackgroundsStore } from './backgrounds-store'

vi.mock('src/storage/media/thumbnails', () => ({ getVideoThumbnail: async () => new Blob() }))

afterEach(() => vi.unstubAllGlobals())

it('only plain names of a catalogue are used', () => {
  const pictures = ['a.jpg', '../b.jpg', 'https://elsewhere/c.jpg', 7, undefined]
  const films = ['d-v.mp4', 'video.mp4', '../d-v.mp4']
  const items = [
    ...pictures.map(picture => ({ picture })),
    ...films.map(video => ({ picture: 'd.jpg', video })),
    null,
    'e.jpg',
  ]
  expect(checkCatalogue({ items })).toEqual([{ picture: 'a.jpg' }, { picture: 'd.jpg', film: 'd-v.mp4' }])
  for (const broken of [null, [], { items: 'a.jpg' }]) expect(checkCatalogue(broken)).toEqual([])
})

function createStore() {
  const stored = new Set<string>()
  const files = {
    writeBackground: async (name: string) => {
      stored.add(name)
      return ''
    },
    getBackgroundUrl: async (name: string) => (stored.has(name) ? `blob:${name}` : undefined),
  }
  return { store: new BackgroundsStore({ db: { files } } as unknown as SessionStore), stored }
}

it('the last choice wins over one that takes longer to arrive', async () => {
  const arriving = new Map<string, (response: Response) => void>()
  vi.stubGlobal('fetch', (url: string) => new Promise(resolve => arriving.set(url, resolve)))
  const { store } = createStore()
  const choose = (name: string) => store.choose({ picture: name, url: `/backgrounds/${name}`, isOwn: false })
  const [slow, fast] = [choose('slow.jpg'), choose('fast.jpg')]
  // Both requests have to be registered before one is answered; otherwise get would give undefined
  // and the call would throw.
  await vi.waitFor(() => expect(arriving.size).toBe(2))
  arriving.get('/backgrounds/fast.jpg')!(new Response('fast'))
  expect(await fast).toMatchObject({ sourceId: 'fast.jpg', sourceUrl: 'blob:fast.jpg' })
  arriving.get('/backgrounds/slow.jpg')!(new Response('slow'))
  // The slow file is still stored, but its symbol is no longer the wanted one, so the choice comes
  // to nothing.
  expect(await slow).toBeNull()
  expect(store.oFetched).toBeNull()
})

it('a file of one’s own that takes long to store is kept, and overrules no later choice', async () => {
  const { store } = createStore()
  const add = () => store.add(new File([], 'sea.mp4', { type: 'video/mp4' }))
  expect(await add()).toMatchObject({ isOwn: true })
  const adding = add()
  // Takes the place of the symbol that the second add has set, while that add still waits for its
  // thumbnail. Its file joins the first one in the list, but it answers null.
  store.forgetChoice()
  expect([await adding, store.oOwn.length]).toEqual([null, 2])
})

it('whoever has lost the file behind them is blurred in its place', async () => {
  const { store } = createStore()
  const lost = { type: 'BackgroundReplace', sourceId: 'gone.jpg', sourceUrl: 'blob:old', isVideo: false } as const
  // Nothing is stored as 'gone.jpg', so there is no new address to put in place of the old one.
  expect(await store.renew(lost)).toEqual({ type: 'BackgroundBlur' })
})
