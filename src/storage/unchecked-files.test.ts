/*
 * Follows one file through UncheckedFiles, over settings that refuse to write at first and work
 * later.
 */
import { expect, it } from 'vitest'
import { UncheckedFiles } from './unchecked-files'

it('what a full disk has not noted is noted when the file comes again, and known after a start', async () => {
  const stored = new Map<string, unknown>()
  let isFull = true
  const settings = {
    createUpdate: async (key: string, value: unknown) => {
      if (isFull) throw new Error('The disk is full')
      stored.set(key, value)
    },
    read: { all: async () => stored },
  }
  const file = { dir: '2027-01-02', hash: 'study' }
  const files = new UncheckedFiles(settings)
  await expect(files.set(file, true)).rejects.toThrow('full')
  isFull = false
  // The failed call has already put the path into the set in memory; this one must write although
  // nothing changes there.
  await files.set(file, true)
  // A new object has no set yet, so it must read the stored one.
  expect(await new UncheckedFiles(settings).findDir(file)).toBe('')
  await files.set(file, false)
  expect(await new UncheckedFiles(settings).findDir(file)).toBe(file.dir)
})
