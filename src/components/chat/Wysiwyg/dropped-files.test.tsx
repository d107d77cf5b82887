/*
 * Drops a made-up folder of three files, the second unreadable, and expects the other two with
 * their paths and one error that names the lost one.
 */
import { BaseStore } from 'src/core/base/base-store'
import { expect, it, vi } from 'vitest'
import { readDropped } from './dropped-files'

const file = (fullPath: string, isReadable = true) => ({
  isFile: true,
  fullPath,
  file: (done: (blob: object) => void, fail: (error: Error) => void) =>
    isReadable ? done({ name: fullPath.split('/').at(-1) }) : fail(new Error('damaged')),
})

it('of a folder in which something can’t be read, the rest comes, and what is missing is named', async () => {
  const tell = vi.spyOn(BaseStore, 'emitError').mockReturnValue()
  vi.spyOn(console, 'error').mockReturnValue()
  // readEntries hands out one part per call. The empty part ends the loop in listFolder; without
  // it shift() would give undefined and the whole folder would count as lost.
  const parts = [[file('/disc/1'), file('/disc/2', false)], [file('/disc/3')], []]
  const readEntries = (done: (entries: object[]) => void) => done(parts.shift()!)
  const disc = { isDirectory: true, name: 'disc', fullPath: '/disc', createReader: () => ({ readEntries }) }
  const items = [{ kind: 'file', webkitGetAsEntry: () => disc }]
  const read = await readDropped({ files: [{ name: 'disc' }], items } as unknown as DataTransfer)
  expect(read.map(({ path }) => path)).toEqual(['disc/1', 'disc/3'])
  expect(tell).toHaveBeenCalledWith(expect.objectContaining({ options: { names: 'disc/2' } }))
})
