/*
 * Runs storeContents against a fake file store kept in one Set, and expects its closing check to
 * reject.
 */
import { expect, it } from 'vitest'
import { storeContents } from './qmail-contents'
import type { FileMetadata } from './qmail-files'

it('a copy that another message had is missed when that message is deleted meanwhile', async () => {
  const held = new Set(['old/shared'])
  const files = {
    isFileExist: async (dir: string, hash: string) => held.has(`${dir}/${hash}`),
    copyEditorFileToUserFiles: async (_: string, dir: string, hash: string) => {
      // Storing 'new' removes the other copy in the same step. By then 'shared' has been found in
      // 'old' and skipped, so only the final loop can notice the loss.
      held.add(`${dir}/${hash}`).delete('old/shared')
      return ''
    },
    writeFile: async () => '',
  }
  const content = { fileId: 'e1', thumb: null, mimeType: 'text/plain' }
  const fileIdToMetadata = new Map([
    ['f1', { hash: 'shared', dir: 'old' } as FileMetadata],
    ['f2', { hash: 'new' } as FileMetadata],
  ])
  const hashToFileContent = new Map(['shared', 'new'].map(hash => [hash, content]))
  await expect(storeContents(files, { fileIdToMetadata, hashToFileContent })).rejects.toThrow('shared is not there')
})
