import { fileURLToPath } from 'node:url'
import type { Plugin } from 'vite'

const HELPER = fileURLToPath(new URL('../src/core/loading/import-part.ts', import.meta.url))

/**
 * The build puts a helper of its own around every `import()`, packages included: this one takes its place.
 * (e2e/broken-network.test.ts: “the first file is attached without a network”)
 */
export function importHelper(): Plugin {
  return {
    name: 'import-helper',
    enforce: 'pre',
    apply: 'build',
    config: () => ({
      // A part without other files would come without a list.
      build: { modulePreload: { resolveDependencies: (file, others) => (others.length ? others : [file]) } },
    }),
    load: {
      filter: { id: /^\0vite\/preload-helper\.js$/ },
      handler: () => `
        import { importPart } from ${JSON.stringify(HELPER)}
        export const __vitePreload = importPart
        export const __vitePreloadThunk = (load, files) => importPart(load, files).then(thunk => thunk?.())
      `,
    },
  }
}
