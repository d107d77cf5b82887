import { readFile } from 'node:fs/promises'
import { isAbsolute, relative, resolve } from 'node:path'
import { orNothing } from 'src/core/failures/failures'
import type { Disk } from './disk'

export function isInside(folder: string, path: string) {
  const way = relative(folder, path)
  return way !== '' && !way.startsWith('..') && !isAbsolute(way)
}

/** Outside its own directory the app reaches only folders that a person has picked in a dialog, now or in an earlier run. */
export function createChosenFolders(file: string, disk: Disk, showDialog: () => Promise<string | undefined>) {
  const load = async (): Promise<string[]> => JSON.parse((await orNothing(() => readFile(file, 'utf8'))) ?? '[]')
  const chosen = load().then(folders => new Set(folders))

  return {
    async choose(): Promise<string | undefined> {
      const picked = await showDialog()
      if (picked === undefined) return undefined
      const folder = resolve(picked)
      const folders = await chosen
      if (!folders.has(folder)) await disk.write(file, JSON.stringify([...folders.add(folder)]))
      return folder
    },

    /** The folder itself, or an error when nobody has picked it. */
    async check(folder: string): Promise<string> {
      if (!(await chosen).has(resolve(folder))) throw new Error(`Folder not chosen: ${folder}`)
      return resolve(folder)
    },
  }
}

export type ChosenFolders = ReturnType<typeof createChosenFolders>
