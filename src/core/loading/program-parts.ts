const ATTEMPTS = 5
const PAUSE_MS = 1000
const NEXT_CHANCE_MS = 5000

/** Fetches what the program needs from its server; a connection that breaks meanwhile gets a chance. */
export async function fetchPart<T>(load: () => Promise<T>): Promise<T> {
  for (let attempt = 1; ; attempt++) {
    try {
      return await load()
    } catch (error) {
      if (attempt === ATTEMPTS) throw new Error('flash.errors.no_connection', { cause: error })
      await new Promise(resolve => setTimeout(resolve, PAUSE_MS))
    }
  }
}

/** A good moment to try again: the network is back, or a while has passed. */
export const nextChance = () =>
  new Promise<void>(resolve => {
    const end = () => {
      clearTimeout(timer)
      removeEventListener('online', end)
      resolve()
    }
    const timer = setTimeout(end, NEXT_CHANCE_MS)
    addEventListener('online', end)
  })

/**
 * Fetches what is large and not needed for the first look while somebody begins to use the page. A failure doesn't
 * matter: whoever needs it asks for it again.
 */
export function onFirstTouch(prepare: () => Promise<unknown>) {
  const events = ['pointerdown', 'keydown']
  const start = () => {
    for (const event of events) removeEventListener(event, start)
    prepare().catch(() => undefined)
  }
  for (const event of events) addEventListener(event, start)
}

const LONGEST_WAIT_MS = 10_000

/** Does what may soon be of use while the app has nothing else to do. */
export function whenIdle(prepare: () => unknown) {
  const run = async () => prepare()
  const start = () => void run().catch(() => undefined)
  const { requestIdleCallback: wait } = globalThis as Partial<Pick<Window, 'requestIdleCallback'>>
  if (wait) wait(start, { timeout: LONGEST_WAIT_MS })
  else setTimeout(start, LONGEST_WAIT_MS / 5)
}
