import { expect, it, vi } from 'vitest'
import { FilesApiDesktop } from './files-api-desktop'

const shell = vi.hoisted(() => ({ getDirContent: vi.fn(), getAvatarUrl: vi.fn() }))
vi.mock('src/core/desktop/desktop-api', () => ({ desktopApi: { files: shell } }))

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
  const ids = await new FilesApiDesktop('100').getPicturedIds()
  expect([...ids!].sort()).toEqual(['200', '300', '400'])
  expect(shell.getAvatarUrl).not.toHaveBeenCalled()
  shell.getDirContent.mockRejectedValue(new Error('Not there'))
  expect(await new FilesApiDesktop('100').getPicturedIds()).toBeUndefined()
})
