/*
 * Checks that FilesApiDesktop keeps digests apart when two users receive different bytes under one
 * name at the same time. The digest functions run directly instead of in a worker, and the shell's
 * writing is replaced by an empty error text, which means success.
 */
import { expect, it, vi } from 'vitest'
import { desktopApi } from 'src/core/desktop/desktop-api'
import { FilesApiDesktop } from './files-api-desktop'

vi.mock('./media/media-worker', async () => {
  const { segmentDigests } = await import('src/workers/segment-digests')
  const run = (name: keyof typeof segmentDigests, argument: never) => segmentDigests[name](argument)
  return { MediaWorker: class { run = run }, MediaWorkers: class {} } // biome-ignore format: short
})

it('what one user gets is checked by its own bytes, also while another one gets a file of that name', async () => {
  vi.spyOn(desktopApi.files, 'writeSegment').mockResolvedValue('')
  const [anna, ben, clara] = ['anna', 'ben', 'clara'].map(id => new FilesApiDesktop(id))
  const write = (to: FilesApiDesktop, segment: number, text: string) =>
    to.writeSegment('hash', segment, new TextEncoder().encode(text).buffer)
  const getHash = (files: FilesApiDesktop) => files.getSegmentsHash('hash', 8)
  await write(ben, 0, 'fake')
  await write(anna, 0, 'real')
  await write(ben, 1, 'file')
  const bens = await getHash(ben)
  await write(anna, 1, 'file')
  const annas = await getHash(anna)
  // Clara gets the same bytes as Anna without anyone in between, which gives the digest to compare
  // with. "real" and "file" make the 8 bytes asked for.
  for (const [i, text] of ['real', 'file'].entries()) await write(clara, i, text)
  const name = await getHash(clara)
  expect([name, annas, bens]).toEqual([expect.any(String), name, expect.not.stringMatching(name!)])
})
