import { type Environment, populateGlobal } from 'vitest/runtime'
import { libraryFile } from './test-processes/libraries.ts'

/** What Node has, too, but a page's own has to take. */
const PAGE_ONLY = ['Request', 'Response', 'MessagePort', 'fetch', 'Headers', 'AbortController', 'AbortSignal', 'URL']

/** As the test runner's own for happy-dom, from one file. */
export default {
  name: 'dom',
  viteEnvironment: 'client',
  async setup(global: typeof globalThis) {
    const { GlobalWindow } = (await import(libraryFile('happy-dom'))) as typeof import('happy-dom')
    const page = new GlobalWindow({
      console,
      url: 'http://localhost:3000',
      settings: { disableErrorCapturing: true },
    })
    const { keys, originals } = populateGlobal(global, page, {
      bindFunctions: true,
      additionalKeys: [...PAGE_ONLY, 'URLSearchParams', 'FormData'],
    })
    return {
      async teardown() {
        await page.happyDOM.abort()
        page.close()
        for (const key of keys) Reflect.deleteProperty(global, key)
        for (const [key, value] of originals) Reflect.set(global, key, value)
      },
    }
  },
} satisfies Environment
