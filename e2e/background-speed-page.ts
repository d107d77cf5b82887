import type * as Runtime from 'onnxruntime-web'
import { BackgroundPainter } from 'src/storage/media/background/background-painter'

const RUNS = 40
const WARM_UP = 5

async function time(work: () => unknown): Promise<number> {
  const start = performance.now()
  await work()
  return performance.now() - start
}

/** The model by itself, with its input ready. */
async function openModel() {
  const runtime = (await import(/* @vite-ignore */ `${location.origin}/ort/ort.wasm.min.mjs`)) as typeof Runtime
  runtime.env.wasm.wasmPaths = `${location.origin}/ort/`
  runtime.env.wasm.numThreads = 1
  const model = await runtime.InferenceSession.create('/models/pp_humanseg_v2_lite.onnx', {
    executionProviders: ['wasm'],
  })
  const x = new runtime.Tensor(
    'float32',
    new Float32Array(3 * 144 * 256).map((_, i) => Math.sin(i / 99)),
    [1, 3, 144, 256],
  )
  return () => model.run({ x })
}

/** Milliseconds for each of some pictures: through the whole chain, and for the model and the effects alone. */
async function measureBackground() {
  const devices = await navigator.mediaDevices.getUserMedia({ video: { width: 1280, height: 720 } })
  const video = Object.assign(document.createElement('video'), { muted: true, srcObject: devices })
  await video.play()
  const canvas = Object.assign(document.createElement('canvas'), { width: 1280, height: 720 })
  const painter = new BackgroundPainter(canvas, 'BackgroundBlur', () => undefined)
  while (!painter.isReady) await new Promise(resolve => setTimeout(resolve, 50))

  const gl = canvas.getContext('webgl2')!
  const pixel = new Uint8Array(4)
  /** Drawing is done only when somebody asks for what was drawn. */
  const finish = () => gl.readPixels(0, 0, 1, 1, gl.RGBA, gl.UNSIGNED_BYTE, pixel)
  const mask = new Uint8Array(144 * 256).fill(255, 9000, 20_000)
  const runModel = await openModel()
  const picture = await createImageBitmap(video)
  const drawEffects = () => {
    painter.effect.setPicture(picture)
    painter.effect.render({ bytes: mask, timestampMs: performance.now() })
    finish()
  }
  const paint = async () => {
    await painter.paint(video)
    finish()
  }
  // By turns, so that whatever else the machine does slows all of them alike.
  const runs: Record<'model' | 'effects' | 'whole', number>[] = []
  for (let run = 0; run < WARM_UP + RUNS; run++) {
    runs.push({ model: await time(runModel), effects: await time(drawEffects), whole: await time(paint) })
  }
  return runs.slice(WARM_UP)
}

export type MeasureBackground = typeof measureBackground
Object.assign(globalThis, { measureBackground })
