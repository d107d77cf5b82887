/*
 * Builds every listed test page as an entry of its own in a single run. Entry names keep the whole
 * path with its ending, so `e2e/link-page.ts` comes out as `e2e/link-page.ts.js`, the address that
 * `servePageModule` writes into its script tag.
 */
import { defineConfig } from 'vite'
import { mendedPage, mendedWorkers } from '../scripts/vite/mended-libraries.ts'

/** The modules that `servePageModule` shows. Most load the same of the app: built together, they share it. */
const PAGES = [
  'e2e/background-page.ts',
  'e2e/background-speed-page.ts',
  'e2e/drawing-page.ts',
  'e2e/files-page.ts',
  'e2e/image-speed-page.ts',
  'e2e/link-page.ts',
  'e2e/link-speed-page.ts',
  'e2e/media-page.ts',
  'e2e/memory-page.ts',
  'e2e/reading-page.ts',
  'gallery/files/main.tsx',
] as const
/**
 * A path that is not in the list fails type checking in `servePageModule`.
 */
export type PageModule = (typeof PAGES)[number]

export default defineConfig({
  publicDir: false,
  resolve: { tsconfigPaths: true },
  plugins: mendedPage(),
  worker: { format: 'es', plugins: mendedWorkers },
  build: {
    minify: false,
    reportCompressedSize: false,
    rolldownOptions: {
      input: Object.fromEntries(PAGES.map(page => [page, page])),
      output: { entryFileNames: '[name].js' },
    },
  },
})
