/*
 * Makes Vite plugins that change library code by plain text search while it is loaded.
 */
import type { Plugin } from 'vite'

/** Replaces passages of one file. */
export const mend = (name: string, id: RegExp, passages: Readonly<Record<string, string>>): Plugin => ({
  name,
  transform: {
    filter: { id },
    handler(code) {
      // Passages apply in order, each to its first occurrence in the result so far.
      return Object.entries(passages).reduce((mended, [wrong, right]) => {
        if (!mended.includes(wrong)) throw new Error(`The library has changed: is it right now? (${name})`)
        return mended.replace(wrong, right)
      }, code)
    },
  },
})
