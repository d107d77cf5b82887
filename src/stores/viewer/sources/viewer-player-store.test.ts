/*
 * Runs `ViewerPlayerStore` on a simulated phone and checks what address the player gets: a blob
 * with the file's own type for sound on an iPhone, otherwise the stored address unchanged.
 */
import { expect, it, vi } from 'vitest'
import { AttachmentType } from 'src/core/media/file-types'
import { TileName, ViewMode } from 'src/core/viewer/viewer-sources'
import type { SessionStore } from '../../session/session-store'
import { runOn } from '../../settings/test-settings'
import { ViewerPlayerStore } from './viewer-player-store'

const ADDRESS = 'capacitor://localhost/_capacitor_file_/var/files/voice'
/**
 * Vitest moves `vi.mock` above the imports, so the mock that its factory uses has to be hoisted
 * too.
 */
const readChunk = vi.hoisted(() => vi.fn())
vi.mock('src/core/plugins/file-chunk-client', () => ({ FileChunkClient: { readChunk } }))

it.each([
  ['a sound on an iPhone has its own type', true, AttachmentType.Audio, ['audio/mp4', 'voice']],
  ['a film is played as it lies', true, AttachmentType.Video, ADDRESS],
  ['other phones play sounds as they lie', false, AttachmentType.Audio, ADDRESS],
])('%s', async (_, isIosApp, attachmentType, expected) => {
  runOn('phone', { isIosApp })
  // Serves ranges of a five-byte file, in line with `size: 5` below: offset 0 and length 5 give
  // all of it.
  readChunk.mockImplementation(async (_path: string, offset: number, length: number) =>
    new Blob(['voice']).slice(offset, offset + length),
  )
  const src = { srcs: [ADDRESS], size: 5, type: 'audio/mp4', attachmentType, viewMode: ViewMode.Player }
  const store = new ViewerPlayerStore({} as SessionStore, src as never)
  await store.loadTile(TileName.Tile1)
  // A blob address can't be known beforehand, so its type and text are compared instead.
  const blob = store.oUrl?.startsWith('blob:') ? await (await fetch(store.oUrl)).blob() : null
  expect(blob ? [blob.type, await blob.text()] : store.oUrl).toEqual(expected)
  store.destroy()
  runOn('browser', { isIosApp: false })
})
