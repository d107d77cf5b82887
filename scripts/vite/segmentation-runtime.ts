import { readFileSync } from 'node:fs'
import { fileURLToPath } from 'node:url'
import type { Plugin } from 'vite'

const FOLDER = new URL('.', import.meta.resolve('onnxruntime-web/wasm'))

/** For each way to compute: ONNX Runtime, and what it fetches itself. */
const FILES = ['wasm', 'webgpu'].flatMap(provider => {
  const program = `ort-wasm-simd-threaded${provider === 'webgpu' ? '.asyncify' : ''}`
  return [`ort.${provider}.min.mjs`, `${program}.mjs`, `${program}.wasm`]
})

/** A file under /ort/, or undefined: what the worker that finds people in pictures fetches by name. */
export function readRuntimeFile(path: string): { type: string; content: Buffer } | undefined {
  const name = FILES.find(file => path === `/ort/${file}`)
  if (!name) return undefined
  const type = name.endsWith('.wasm') ? 'application/wasm' : 'text/javascript'
  return { type, content: readFileSync(fileURLToPath(new URL(name, FOLDER))) }
}

export const segmentationRuntime = (): Plugin => ({
  name: 'segmentation-runtime',
  configureServer({ middlewares }) {
    middlewares.use((request, response, next) => {
      const file = readRuntimeFile(request.url?.split('?')[0] ?? '')
      if (file) response.setHeader('Content-Type', file.type).end(file.content)
      else next()
    })
  },
  generateBundle() {
    for (const name of FILES) {
      this.emitFile({ type: 'asset', fileName: `ort/${name}`, source: readRuntimeFile(`/ort/${name}`)!.content })
    }
  },
})
