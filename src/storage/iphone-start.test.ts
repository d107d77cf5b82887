/*
 * Runs the iPhone start twice on an in-memory disk, once with a working move and once with a
 * failing one, then checks where the file lies and which directory is in use. The disk is one set
 * of "directory/path" strings, shared through `vi.hoisted` because the mock factories run before
 * the test's own code.
 */
import { expect, it, vi } from 'vitest'

/** What lies in each directory of the phone. */
const disk = vi.hoisted(() => ({ files: new Set<string>(), isStuck: false }))
vi.mock('@capacitor/app', () => ({
  App: { addListener: async () => ({ remove() {} }), getState: async () => ({ isActive: true }) },
}))
vi.mock('@capacitor/filesystem', async original => {
  const { files } = disk
  // A directory exists when something lies below it; the closing slash keeps "ab" from answering
  // for "a".
  const find = (directory: string, path: string) => {
    const found = [...files].filter(file => file.startsWith(`${directory}/${path}/`))
    if (!found.length) throw new Error('It does not exist')
    return found
  }
  const Filesystem = {
    readdir: async ({ path, directory }: Record<string, string>) => ({ files: find(directory, path) }),
    // The closing slash lets `find` see a directory that is still empty.
    mkdir: async ({ path, directory }: Record<string, string>) => void files.add(`${directory}/${path}/`),
    async rename({ from, to, directory, toDirectory }: Record<string, string>) {
      // Throws unless the target's parent exists, so the move depends on the `mkdir` before it.
      find(toDirectory, to.split('/')[0])
      if (disk.isStuck) throw new Error('It is in use')
      for (const file of find(directory, from)) {
        files.delete(file)
        files.add(file.replace(`${directory}/${from}`, `${toDirectory}/${to}`))
      }
    },
  }
  return { ...(await original<object>()), Filesystem }
})

it.each([
  ['move out of the backups', false, 'LIBRARY_NO_CLOUD'],
  ['stay in use where they lie, if they can’t be moved,', true, 'LIBRARY'],
])('the files of an earlier version on an iPhone %s', async (_, isStuck, place) => {
  vi.resetModules()
  vi.spyOn(console, 'error').mockReturnValue()
  Object.assign((await import('src/core/environment/environment')).Environment, { isIosApp: true })
  const { appPath } = await import('./file-paths')
  disk.files.clear()
  disk.files.add(`LIBRARY/${appPath}/anna/files/ct.zip`)
  disk.isStuck = isStuck
  const { startOnIphone } = await import('./iphone-start')
  // The second start must find the files in the directory now in use and change nothing.
  for (let start = 0; start < 2; start++) await startOnIphone()
  expect([...disk.files]).toContain(`${place}/${appPath}/anna/files/ct.zip`)
  expect((await import('./app-directory')).directory).toBe(place)
})
