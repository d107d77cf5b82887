import { type FSWatcher, watch } from 'node:fs'
import { access, readdir, stat } from 'node:fs/promises'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { orNothing } from 'src/core/failures/failures'

/** A file counts as completely written when it has kept its size and time for so long. */
export const REST_MS = 1500

/** Reports each file of a folder once that is new or still being written, when it is complete. Returns what ends the watching. */
export function watchFolder(
  folder: string,
  onFile: (fileName: string, path: string) => void,
  onError: (message: string) => void,
): () => void {
  const reported = new Map<string, string | undefined>()
  const waiting = new Set<string>()
  let watcher: FSWatcher | undefined = watch(folder)

  const stop = () => {
    watcher?.close()
    watcher = undefined
  }
  const fail = (error: Error) => {
    if (!watcher) return
    stop()
    onError(error.message)
  }

  const stateOf = async (name: string) => {
    const found = await orNothing(() => stat(join(folder, name)))
    return found?.isFile() ? `${found.size} ${found.mtimeMs}` : undefined
  }
  const follow = async (name: string) => {
    if (waiting.has(name)) return
    waiting.add(name)
    let before: string | undefined
    let state = await stateOf(name)
    while (watcher && state !== before) {
      before = state
      await sleep(REST_MS, undefined, { ref: false })
      state = await stateOf(name)
    }
    waiting.delete(name)
    if (!watcher || state === reported.get(name)) return
    reported.set(name, state)
    if (state !== undefined) onFile(name, join(folder, name))
  }

  /** Whoever lists the folder now is not told of these. */
  const followUnfinished = async () => {
    for (const name of await readdir(folder)) {
      const found = await orNothing(() => stat(join(folder, name)))
      if (found && found.mtimeMs > Date.now() - REST_MS) void follow(name)
    }
  }

  followUnfinished().catch(fail)
  watcher.on('error', fail)
  watcher.on('change', (_, name) => {
    if (name) void follow(String(name))
    access(folder).catch(fail)
  })
  return stop
}
