/*
 * Checks who owns the first image that SeriesAhead loads, with a mocked toolkit that notes the
 * loaded ids in a set.
 */
import { expect, it, vi } from 'vitest'
import { composePlainArchive } from 'src/imaging/files/plain-archive'
import { SeriesAhead } from './series-ahead'

const inMemory = new Set<string>()
vi.mock('src/imaging/pixels/toolkit', () => ({
  addFile: () => 'first',
  loadImage: async (id: string) => void inMemory.add(id),
  freeImages: (ids: string[]) => ids.forEach(id => inMemory.delete(id)),
  removeFiles() {},
}))

const archive = composePlainArchive([{ name: 'A/1.DCM', content: new Blob(['image']) }], 'application/dicom-zip')
/**
 * The constructor gives no promise for the loading itself, so the set is polled until the image is
 * in it.
 */
const read = async () => {
  inMemory.clear()
  const ahead = new SeriesAhead(archive, archive.type)
  await vi.waitFor(() => expect(inMemory).toEqual(new Set(['first'])))
  return ahead
}

it('its first image leaves the memory unless somebody has taken it', async () => {
  ;(await read()).drop()
  expect(inMemory.size).toBe(0)
  const taken = await read()
  expect(taken.takeFirst()).toBe('first')
  taken.drop()
  expect(inMemory.size).toBe(1)
})

it('leaves an archive alone that would have to be unpacked', async () => {
  const ahead = new SeriesAhead(new Blob(['something else']), 'application/dicom-zip')
  // With no opened files nothing is ever added to the toolkit, so there is no id to take either.
  expect(await ahead.opened).toBeNull()
  expect(ahead.takeFirst()).toBeUndefined()
})
