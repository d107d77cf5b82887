import react from '@vitejs/plugin-react'
import { defineConfig } from 'vite'
import { BUILD_TARGET } from '../scripts/vite/browser-features.ts'
import { fallbacks } from '../scripts/vite/fallbacks.ts'
import { listPackages } from '../scripts/vite/shipped-packages.ts'

/** The page that searches archives: small, and built by itself beside the app. */
export default defineConfig({
  root: import.meta.dirname,
  base: '/tabrix/',
  publicDir: false,
  envDir: '..',
  plugins: [react(), fallbacks(), listPackages()],
  resolve: { tsconfigPaths: true },
  build: {
    target: BUILD_TARGET,
    modulePreload: { polyfill: false },
    reportCompressedSize: false,
    rolldownOptions: { checks: { bundlerTimings: false } },
  },
})
