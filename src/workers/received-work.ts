/** What a worker can do with a file of the browser's private file system; a page can't. */
type SyncFile = {
  write(data: ArrayBuffer, options: { at: number }): number
  flush(): void
  close(): void
}

/** In it lies what has arrived from other devices. */
export const RECEIVED_FOLDER = 'received'

const open = new Map<string, Promise<SyncFile>>()

async function openFile(name: string): Promise<SyncFile> {
  const root = await navigator.storage.getDirectory()
  const folder = await root.getDirectoryHandle(RECEIVED_FOLDER, { create: true })
  const handle = await folder.getFileHandle(name, { create: true })
  return (handle as unknown as { createSyncAccessHandle(): Promise<SyncFile> }).createSyncAccessHandle()
}

export const receivedWork = {
  async writeReceived({ name, offset, data }: { name: string; offset: number; data: ArrayBuffer }): Promise<void> {
    const opening = open.get(name) ?? openFile(name)
    open.set(name, opening)
    const file = await opening.catch(error => {
      open.delete(name)
      throw error
    })
    if (file.write(data, { at: offset }) !== data.byteLength) throw new Error('No space left')
  },

  /** From now on the page can read it. */
  async closeReceived({ name }: { name: string }): Promise<void> {
    const file = await open.get(name)
    open.delete(name)
    file?.flush()
    file?.close()
  },
}
