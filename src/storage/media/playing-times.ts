import { KeyedQueue } from 'src/core/concurrency/keyed-queue'
import { within } from 'src/core/plugins/http'

/** A file that neither loads nor fails must not hold up the others. */
const TIMEOUT_MS = 5000

/** By content hash. */
const known = new Map<string, number>()
const queue = new KeyedQueue()

/** Only the start of the file is read. Null for what the browser can't play, or whose end it doesn't know. */
async function measure(url: string): Promise<number | null> {
  const player = document.createElement('video') // plays sound too
  player.preload = 'metadata'
  player.muted = true
  try {
    await within(
      TIMEOUT_MS,
      () =>
        new Promise<void>((resolve, reject) => {
          player.onloadedmetadata = () => resolve()
          player.onerror = () => reject(new Error('Neither sound nor film'))
          player.src = url
        }),
    )
    return Number.isFinite(player.duration) ? player.duration * 1000 : null
  } catch {
    return null
  } finally {
    player.onloadedmetadata = player.onerror = null
    player.removeAttribute('src')
    player.load() // lets go of the file
  }
}

/** In milliseconds, if this content has been asked for before. */
export const getPlayingTime = (hash: string): number | null => known.get(hash) ?? null

/** The same, asked of the file itself where it isn't known. One after the other: players are few. */
export const readPlayingTime = (hash: string, url: string): Promise<number | null> =>
  queue.run('', async () => {
    const time = known.get(hash) ?? (await measure(url))
    if (time !== null) known.set(hash, time)
    return time
  })
