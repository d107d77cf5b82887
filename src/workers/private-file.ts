/** What a worker can do with a file of the browser's private file system; a page can't. */
type SyncFile = {
  write(data: Uint8Array, options: { at: number }): number
  getSize(): number
  close(): void
}

const open = new Map<string, Promise<SyncFile>>()

/** No file is open while its sender is away: an open one can't be deleted when the tab is closed. */
const IDLE_MS = 1000
const closing = new Map<string, ReturnType<typeof setTimeout>>()

async function openFolder(name: string): Promise<FileSystemDirectoryHandle> {
  const root = await navigator.storage.getDirectory()
  return root.getDirectoryHandle(name, { create: true })
}

async function openFile(folderName: string, name: string): Promise<SyncFile> {
  const folder = await openFolder(folderName)
  const handle = await folder.getFileHandle(name, { create: true })
  return (handle as unknown as { createSyncAccessHandle(): Promise<SyncFile> }).createSyncAccessHandle()
}

export type PrivatePiece = { folder: string; name: string; offset: number; data: Uint8Array<ArrayBuffer> }

/** Fails unless all of it is there. */
export async function writePrivateFile({ folder, name, offset, data }: PrivatePiece): Promise<void> {
  clearTimeout(closing.get(name))
  const opening = open.get(name) ?? openFile(folder, name)
  open.set(name, opening)
  const file = await opening.catch(error => {
    open.delete(name)
    throw error
  })
  clearTimeout(closing.get(name)) // another write may have waited for the same file
  const timer = setTimeout(() => void closePrivateFile(name), IDLE_MS)
  closing.set(name, timer)
  if (file.write(data, { at: offset }) !== data.length) throw new Error('No space left')
}

export async function closePrivateFile(name: string): Promise<void> {
  clearTimeout(closing.get(name))
  closing.delete(name)
  const file = await open.get(name)
  open.delete(name)
  file?.close()
}

const QUESTIONS = 100
/** A disk needs a tenth of it, another process thirty times as much. */
const QUICK_MS = 1
/** Any of them can be interrupted. */
const TRIES = 5

function answersQuickly(file: SyncFile): boolean {
  const start = performance.now()
  for (let i = 0; i < QUESTIONS; i++) file.getSize()
  return performance.now() - start < QUICK_MS
}

/**
 * Whether private files lie on the disk. In private windows, Chromium has them in the memory of another process, and forgets
 * all of them once nobody has touched any for ten minutes. It tells nobody which window is private; only the time shows it.
 */
export async function areFilesOnDisk(folderName: string): Promise<boolean> {
  if (!('userAgentData' in navigator)) return true // other browsers have none in private windows
  const name = crypto.randomUUID()
  const file = await openFile(folderName, name)
  try {
    return Array.from({ length: TRIES }).some(() => answersQuickly(file))
  } finally {
    file.close()
    await (await openFolder(folderName)).removeEntry(name)
  }
}
