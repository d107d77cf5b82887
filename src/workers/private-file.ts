/** What a worker can do with a file of the browser's private file system; a page can't. */
type SyncFile = {
  write(data: Uint8Array, options: { at: number }): number
  close(): void
}

const open = new Map<string, Promise<SyncFile>>()

async function openFile(folderName: string, name: string): Promise<SyncFile> {
  const root = await navigator.storage.getDirectory()
  const folder = await root.getDirectoryHandle(folderName, { create: true })
  const handle = await folder.getFileHandle(name, { create: true })
  return (handle as unknown as { createSyncAccessHandle(): Promise<SyncFile> }).createSyncAccessHandle()
}

export type PrivatePiece = { folder: string; name: string; offset: number; data: Uint8Array<ArrayBuffer> }

/** Fails unless all of it is there. */
export async function writePrivateFile({ folder, name, offset, data }: PrivatePiece): Promise<void> {
  const opening = open.get(name) ?? openFile(folder, name)
  open.set(name, opening)
  const file = await opening.catch(error => {
    open.delete(name)
    throw error
  })
  if (file.write(data, { at: offset }) !== data.length) throw new Error('No space left')
}

export async function closePrivateFile(name: string): Promise<void> {
  const file = await open.get(name)
  open.delete(name)
  file?.close()
}
