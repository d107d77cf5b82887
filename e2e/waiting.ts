import { isDeepStrictEqual } from 'node:util'
import type { Locator } from 'playwright-core'
import { vi } from 'vitest'
import type { SentMail } from '../server/mailbox.ts'

/**
 * Ways to read what may still change, beside `expect.poll` for a value that is known, and `vi.waitFor` for several that
 * have to hold at once. The linter keeps tests from expecting or pressing what they have read in any other way.
 */

const PATIENCE_MS = 20_000
/** In frames that the page draws, not in time: on a busy machine, both stretch alike. */
const STILL_FRAMES = 4

/** A page or a frame, of either of the browsers' libraries. */
type Drawn = { evaluate(read: () => Promise<unknown>): Promise<unknown> }

/**
 * What somebody reads there once it has come to rest: for places, sizes and colours, for a value to compare with later, and
 * for "nothing has come of it".
 */
export async function still<T>(page: Drawn, read: () => T | Promise<T>): Promise<T> {
  const end = Date.now() + PATIENCE_MS
  let value = await read()
  for (let frames = 0; frames < STILL_FRAMES; frames++) {
    await page.evaluate(() => new Promise(requestAnimationFrame))
    const next = await read()
    if (isDeepStrictEqual(next, value)) continue
    if (Date.now() > end) throw new Error(`Still moving: ${JSON.stringify([value, next])}`)
    value = next
    frames = -1
  }
  return value
}

/** Where something lies once it is there and has come to rest. */
export async function readStillBox(part: Locator) {
  await part.waitFor()
  return (await still(part.page(), () => part.boundingBox()))!
}

/** Says that this can't change any more: it is what a deed has answered, not a look at something that moves. */
export const outcomeOf = <T>(deed: Promise<T>): Promise<T> => deed

/** The code that was mailed to somebody, once it is. */
export const waitForCode = (app: { readMails(to: string): Promise<SentMail[]> }, to: string): Promise<string> =>
  vi.waitFor(async () => (await app.readMails(to)).find(({ code }) => code)!.code!)
