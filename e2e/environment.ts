import type { Environment } from 'vitest/runtime'

declare global {
  /** Set by the files of one process that share something: ends it after the last of them. */
  var endShared: (() => Promise<void>) | undefined
}

/** Node's own, for the browser tests. */
export default {
  name: 'browser-tests',
  viteEnvironment: 'ssr',
  setup: () => ({ teardown: () => globalThis.endShared?.() }),
} satisfies Environment
