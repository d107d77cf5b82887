import { BaseStore } from 'src/core/base/base-store'
import type { AddedFile } from 'src/stores/editor/editor-files-store'

const read = <T>(ask: (done: (result: T) => void, fail: (error: Error) => void) => void) => new Promise<T>(ask)

/** A browser names the contents of a folder part by part. */
async function listFolder(folder: FileSystemDirectoryEntry): Promise<FileSystemEntry[]> {
  const reader = folder.createReader()
  const entries: FileSystemEntry[] = []
  for (;;) {
    const part = await read<FileSystemEntry[]>((done, fail) => reader.readEntries(done, fail))
    if (!part.length) return entries
    entries.push(...part)
  }
}

/** `lose` hears of what can't be read: the others come all the same. */
async function readEntry(entry: FileSystemEntry, lose: (name: string) => void): Promise<AddedFile[]> {
  const path = entry.fullPath.replace(/^\//, '')
  try {
    if (entry.isFile) {
      const blob = await read<File>((done, fail) => (entry as FileSystemFileEntry).file(done, fail))
      return [{ blob, name: blob.name, path }]
    }
    const inside = await listFolder(entry as FileSystemDirectoryEntry)
    return (await Promise.all(inside.map(item => readEntry(item, lose)))).flat()
  } catch (error) {
    console.error("What was dropped can't be read", error) // its name may be a patient's
    lose(path)
    return []
  }
}

async function readFolders(folders: FileSystemEntry[]): Promise<AddedFile[]> {
  const lost: string[] = []
  const found = await Promise.all(folders.map(folder => readEntry(folder, name => void lost.push(name))))
  const names = lost.join(', ')
  if (names) BaseStore.emitError({ message: 'flash.errors.files_not_attached', options: { names }, flash: true })
  return found.flat()
}

/** Files, and folders with all that lies in them. A drop tells of its folders only while it is handled: call it at once. */
export function readDropped({ files, items }: DataTransfer): Promise<AddedFile[]> {
  const entries = Array.from(items, item => (item.kind === 'file' ? item.webkitGetAsEntry() : null))
  const folders = entries.flatMap(entry => (entry?.isDirectory ? entry : []))
  const given = Array.from(files, blob => ({ blob, name: blob.name }))
  // Browsers also hand out each folder as a file, which nobody can read.
  const loose = folders.length ? given.filter(({ name }) => !folders.some(folder => folder.name === name)) : given
  return readFolders(folders).then(found => [...loose, ...found])
}
