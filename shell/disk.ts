import { randomUUID } from 'node:crypto'
import { createReadStream } from 'node:fs'
import { copyFile, mkdir, open, rename, rm } from 'node:fs/promises'
import { dirname, join } from 'node:path'

const turns = new Map<string, Promise<unknown>>()

/** Changes of one path run one after another in the order of their calls, so that the last one issued wins. */
export async function inTurn<T>(path: string, work: () => Promise<T>): Promise<T> {
  const turn = (turns.get(path) ?? Promise.resolve()).then(work, work)
  turns.set(path, turn)
  try {
    return await turn
  } finally {
    if (turns.get(path) === turn) turns.delete(path)
  }
}

/** Makes what was written or renamed outlive a power cut. */
async function flush(path: string, flags: 'r' | 'r+') {
  const handle = await open(path, flags)
  try {
    await handle.sync()
  } finally {
    await handle.close()
  }
}

async function flushDirectory(path: string) {
  // Windows can't open a directory and doesn't need it.
  if (process.platform !== 'win32') await flush(path, 'r')
}

/**
 * Files that are there whole or not at all. New content is built in `drafts`, on the same disk, and takes its place by
 * a rename: a crash or a full disk in the middle leaves what was there before.
 */
export function createDisk(drafts: string) {
  async function place(path: string, fill: (draft: string) => Promise<unknown>, folder = drafts) {
    const draft = join(folder, `.${randomUUID()}.part`)
    await mkdir(folder, { recursive: true })
    await mkdir(dirname(path), { recursive: true })
    try {
      await fill(draft)
      await rename(draft, path)
    } catch (error) {
      await rm(draft, { force: true }).catch(() => undefined)
      throw error
    }
    await flushDirectory(dirname(path))
  }

  return {
    write: (path: string, data: string | Uint8Array) =>
      inTurn(path, () =>
        place(path, async draft => {
          const handle = await open(draft, 'wx', 0o600)
          try {
            await handle.writeFile(data)
            await handle.sync()
          } finally {
            await handle.close()
          }
        }),
      ),

    /** `draftFolder` is given when the target may lie on another disk, and lies there too. */
    copy: (from: string, to: string, draftFolder?: string) =>
      inTurn(to, () =>
        place(
          to,
          async draft => {
            await copyFile(from, draft)
            await flush(draft, 'r+')
          },
          draftFolder,
        ),
      ),

    /** One after another into one file, without holding them in memory. */
    join: (sources: string[], target: string) =>
      inTurn(target, () =>
        place(target, async draft => {
          const handle = await open(draft, 'wx', 0o600)
          try {
            for (const source of sources) {
              for await (const piece of createReadStream(source)) await handle.writeFile(piece)
            }
            await handle.sync()
          } finally {
            await handle.close()
          }
        }),
      ),

    /** All or nothing too: a piece that can't be written whole is taken back, so that it can be sent again. */
    append: (path: string, data: Uint8Array) =>
      inTurn(path, async () => {
        const handle = await open(path, 'a')
        try {
          const { size } = await handle.stat()
          try {
            await handle.writeFile(data)
            await handle.sync()
          } catch (error) {
            await handle.truncate(size)
            throw error
          }
        } finally {
          await handle.close()
        }
      }),

    remove: (path: string) => inTurn(path, () => rm(path, { recursive: true, force: true })),

    /** What a run that ended in the middle has left behind. */
    clearDrafts: () => rm(drafts, { recursive: true, force: true }),
  }
}

export type Disk = ReturnType<typeof createDisk>
