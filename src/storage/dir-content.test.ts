/*
 * Lists a directory through a faked plugin that reports size 0 for both entries. The entry with a
 * received file must show that file's size, 5 for "hello"; the other keeps its 0.
 */
import { expect, it, vi } from 'vitest'
import { FilesApiCommon } from './files-api-common'
import { receivedFiles } from './received-files'

vi.mock('@capacitor/filesystem', async importOriginal => ({
  ...(await importOriginal<object>()),
  Filesystem: {
    readdir: async () => ({ files: ['study.zip', 'note.txt'].map(name => ({ name, type: 'file', size: 0 })) }),
  },
}))

it('a file that lies in the browser’s private file system is listed with its own size', async () => {
  // Answers only to the path with its directory, so a lookup by bare name would find nothing.
  vi.spyOn(receivedFiles, 'read').mockImplementation(path =>
    path === 'day/study.zip' ? new File(['hello'], 'study.zip') : undefined,
  )
  const content = await FilesApiCommon.getDirContent('day')
  expect(content.map(({ name, size }) => [name, size])).toEqual([
    ['study.zip', 5],
    ['note.txt', 0],
  ])
})
