/*
 * Runs readPicturedIds against a made-up folder tree of the desktop shell: two picture folders
 * give one set of ids, and a rejected listing gives undefined.
 */
import { expect, it, vi } from 'vitest'
import type { FilesApi } from '../files-api'
import { readPicturedIds } from './pictured-ids'

const shell = vi.hoisted(() => ({ getDirContent: vi.fn(), getAvatarUrl: vi.fn() }))
vi.mock('src/core/desktop/desktop-api', () => ({ desktopApi: { files: shell } }))
vi.mock('src/core/desktop/desktop-bridge', () => ({ desktopBridge: () => ({}) }))

/**
 * Without getPicturedIds, and with the truthy bridge above, the folders have to be read.
 */
const files = { userId: '100' } as FilesApi

/**
 * Names ending in a space stand for files; trimEnd cuts it off again, so '200 ' gives '200'.
 */
const FOLDERS: Record<string, string[]> = {
  '': ['100'],
  '/100': ['avatars', 'localAvatars', 'files'],
  '/100/avatars': ['200 ', '300 '],
  '/100/localAvatars': ['400 '],
}

it('the desktop shell tells who has a picture without being asked for each contact', async () => {
  shell.getDirContent.mockImplementation(async (path = '') =>
    FOLDERS[path].map(name => ({ name, path: `${path}/${name}`, isDir: !name.endsWith(' ') })),
  )
  const ids = await readPicturedIds(files)
  expect([...ids!].sort()).toEqual(['200', '300', '400'])
  expect(shell.getAvatarUrl).not.toHaveBeenCalled()
  shell.getDirContent.mockRejectedValue(new Error('Not there'))
  expect(await readPicturedIds(files)).toBeUndefined()
})
