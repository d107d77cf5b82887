import type * as Runtime from 'onnxruntime-web'
import { GpuInput } from './gpu-input'
import { SEGMENTATION_HEIGHT, SEGMENTATION_WIDTH } from './messages'
import { countThreads, fillInput, PIXELS, toMaskBytes } from './model-values'

const MODEL = '/models/pp_humanseg_v2_lite.onnx'
const RUNTIME_FOLDER = '/ort/'
const INPUT_SHAPE = [1, 3, SEGMENTATION_HEIGHT, SEGMENTATION_WIDTH]

type Provider = 'webgpu' | 'wasm'

const onThisServer = (path: string) => new URL(path, self.location.origin).href

/** Each provider has a build of its own; they are served as they stand and never part of the app's code. */
async function loadRuntime(provider: Provider): Promise<typeof Runtime> {
  const runtime = (await import(
    /* @vite-ignore */ onThisServer(`${RUNTIME_FOLDER}ort.${provider}.min.mjs`)
  )) as typeof Runtime
  const { wasm } = runtime.env
  wasm.wasmPaths = onThisServer(RUNTIME_FOLDER)
  wasm.simd = true
  wasm.numThreads = self.crossOriginIsolated ? countThreads(navigator) : 1 // others can't share their memory
  return runtime
}

const openModel = (runtime: typeof Runtime, provider: Provider) =>
  runtime.InferenceSession.create(onThisServer(MODEL), {
    executionProviders: [provider],
    graphOptimizationLevel: 'all',
  })

type Input = { fill(picture: ImageBitmap): void; tensor: Runtime.Tensor; dispose(): void }

function createPlainInput({ Tensor }: typeof Runtime): Input {
  const values = new Float32Array(3 * PIXELS)
  const context = new OffscreenCanvas(SEGMENTATION_WIDTH, SEGMENTATION_HEIGHT).getContext('2d', {
    willReadFrequently: true,
  })!
  return {
    tensor: new Tensor('float32', values, INPUT_SHAPE),
    fill(picture) {
      context.drawImage(picture, 0, 0)
      fillInput(values, context.getImageData(0, 0, SEGMENTATION_WIDTH, SEGMENTATION_HEIGHT).data)
    },
    dispose: () => undefined,
  }
}

async function createGpuInput({ env, Tensor }: typeof Runtime): Promise<Input> {
  const input = new GpuInput(await env.webgpu.device)
  return {
    tensor: Tensor.fromGpuBuffer(input.buffer, { dataType: 'float32', dims: INPUT_SHAPE }),
    fill: picture => input.fill(picture),
    dispose: () => input.dispose(),
  }
}

/** Tells a person from the room behind them. */
export class Segmenter {
  private constructor(
    private readonly session: Runtime.InferenceSession,
    private readonly input: Input,
  ) {}

  /** On the graphics processor where there is one, and it works. */
  static async open(): Promise<Segmenter> {
    return (await Segmenter.openOnGpu().catch(() => null)) ?? Segmenter.openPlain()
  }

  private static async openOnGpu() {
    // Asked first: the build for it is large.
    if (!(await navigator.gpu?.requestAdapter())) return null
    const runtime = await loadRuntime('webgpu')
    const session = await openModel(runtime, 'webgpu')
    let input: Input | undefined
    try {
      input = await createGpuInput(runtime)
      const segmenter = new Segmenter(session, input)
      // Only now it shows whether it works. The first time also takes long, and nobody is to wait for it later.
      await segmenter.run()
      return segmenter
    } catch (error) {
      input?.dispose()
      await session.release()
      throw error
    }
  }

  private static async openPlain() {
    const runtime = await loadRuntime('wasm')
    return new Segmenter(await openModel(runtime, 'wasm'), createPlainInput(runtime))
  }

  /** The picture is closed, whatever happens. */
  async segment(picture: ImageBitmap): Promise<Uint8Array<ArrayBuffer>> {
    try {
      this.input.fill(picture)
    } finally {
      picture.close()
    }
    return this.run()
  }

  private async run() {
    const output = (await this.session.run({ x: this.input.tensor }))[this.session.outputNames[0]]
    try {
      return toMaskBytes((await output.getData()) as Float32Array)
    } finally {
      output.dispose()
    }
  }

  async release() {
    this.input.dispose()
    await this.session.release()
  }
}
