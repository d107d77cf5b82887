/*
 * Saves files under names that don't collide: downloads of the browser, and message files that go
 * to a chosen folder. For the latter, `PreSaveAllFiles` asks for the folder and reports which
 * names it already holds; `SaveAllFiles` then receives that path and copies the files. Both ways
 * of saving take their names from `freeName`.
 */
import { mkdir, readdir } from 'node:fs/promises'
import { join, parse } from 'node:path'
import type { Download } from 'playwright-core'
import { errorText } from 'src/core/failures/failures'
import { joinPath } from 'src/core/addresses/path-part'
import type { Handlers } from './channels'
import type { ChosenFolders } from './chosen-folders'
import type { Disk } from './disk'

/** The name itself, or "name (2).ending" when it is taken. */
export function freeName(name: string, taken: Set<string>): string {
  // With "scan.pdf" and "scan (2).pdf" taken, "scan.pdf" becomes "scan (3).pdf". `taken` must hold
  // lower-case names, as some file systems don't tell "A.pdf" from "a.pdf"; the result is added,
  // so the next call with the same set avoids it.
  const { name: stem, ext } = parse(name)
  let free = name
  for (let count = 2; taken.has(free.toLowerCase()); count++) free = `${stem} (${count})${ext}`
  taken.add(free.toLowerCase())
  return free
}

/** Keeps what the page offers as a download; without this the browser would drop it at its end. */
export async function saveDownload(download: Download, folder: string) {
  await mkdir(folder, { recursive: true })
  const taken = new Set((await readdir(folder)).map(name => name.toLowerCase()))
  await download.saveAs(join(folder, freeName(download.suggestedFilename(), taken)))
}

/** Copies message files into a folder of the person's choice. */
export function createFileSaving(
  folders: ChosenFolders,
  disk: Disk,
  messageFile: (key: { userId: string; dir: string; hash: string }) => string,
) {
  return {
    PreSaveAllFiles: async ({ files }) => {
      const savePath = await folders.choose()
      if (savePath === undefined) return { existingFileIds: [], canceled: true }
      let existing: string[] = []
      const error = await errorText(async () => {
        existing = await readdir(savePath)
      })
      const ids = Object.entries(files).flatMap(([name, id]) => (existing.includes(name) ? [id] : []))
      return { error, existingFileIds: ids, savePath, canceled: false }
    },

    SaveAllFiles: async ({ savePath, files }) => {
      // Starts empty, so names are told apart only within this call; what the folder held before
      // is what `PreSaveAllFiles` reports.
      const taken = new Set<string>()
      const errors: string[] = []
      for (const { name, ...key } of files) {
        // Caught for each file, so one failure is listed under its name and the rest are still
        // copied.
        const error = await errorText(async () => {
          const folder = await folders.check(savePath)
          await disk.copy(messageFile(key), joinPath(folder, freeName(name, taken)), folder)
        })
        if (error) errors.push(`${name}: ${error}`)
      }
      return errors
    },
  } satisfies Partial<Handlers>
}
