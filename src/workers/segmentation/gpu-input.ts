/*
 * Fills a buffer on the graphics device with the pixels of a picture, as three planes of floats
 * from -1 to 1. Texture, buffer, pipeline and bindings are made once and used again for each
 * picture, so every fill overwrites the values of the one before. A tensor made from the buffer
 * therefore stays valid until dispose destroys it.
 */
import { SEGMENTATION_HEIGHT as HEIGHT, SEGMENTATION_WIDTH as WIDTH } from './messages'

const GROUP_SIZE = 8

/**
 * Must give the same layout as fillInput in model-values.ts: the planes begin at 0, 36864 and
 * 73728. The texture yields 0 to 1, which becomes -1 to 1. The first line drops places beyond the
 * edge, which occur once a side is no multiple of the group size.
 */
const SHADER = `
@group(0) @binding(0) var picture: texture_2d<f32>;
@group(0) @binding(1) var<storage, read_write> planes: array<f32>;

@compute @workgroup_size(${GROUP_SIZE}, ${GROUP_SIZE})
fn main(@builtin(global_invocation_id) place: vec3u) {
  if (place.x >= ${WIDTH}u || place.y >= ${HEIGHT}u) { return; }
  let colour = textureLoad(picture, place.xy, 0).rgb * 2.0 - 1.0;
  let pixel = place.y * ${WIDTH}u + place.x;
  planes[pixel] = colour.r;
  planes[${WIDTH * HEIGHT}u + pixel] = colour.g;
  planes[${2 * WIDTH * HEIGHT}u + pixel] = colour.b;
}`

/** Turns pictures into the model's input without leaving the graphics processor. */
export class GpuInput {
  readonly buffer: GPUBuffer
  private readonly texture: GPUTexture
  private readonly pipeline: GPUComputePipeline
  private readonly bindings: GPUBindGroup

  constructor(private readonly device: GPUDevice) {
    this.texture = device.createTexture({
      size: [WIDTH, HEIGHT],
      format: 'rgba8unorm',
      usage: GPUTextureUsage.TEXTURE_BINDING | GPUTextureUsage.COPY_DST | GPUTextureUsage.RENDER_ATTACHMENT,
    })
    this.buffer = device.createBuffer({
      size: 3 * WIDTH * HEIGHT * Float32Array.BYTES_PER_ELEMENT,
      usage: GPUBufferUsage.STORAGE | GPUBufferUsage.COPY_SRC | GPUBufferUsage.COPY_DST,
    })
    this.pipeline = device.createComputePipeline({
      layout: 'auto',
      compute: { module: device.createShaderModule({ code: SHADER }), entryPoint: 'main' },
    })
    this.bindings = device.createBindGroup({
      layout: this.pipeline.getBindGroupLayout(0),
      entries: [
        { binding: 0, resource: this.texture.createView() },
        { binding: 1, resource: { buffer: this.buffer } },
      ],
    })
  }

  fill(picture: ImageBitmap) {
    // This copies without scaling, so the picture must measure at least 256 by 144.
    this.device.queue.copyExternalImageToTexture({ source: picture }, { texture: this.texture }, [WIDTH, HEIGHT])
    const commands = this.device.createCommandEncoder()
    const pass = commands.beginComputePass()
    pass.setPipeline(this.pipeline)
    pass.setBindGroup(0, this.bindings)
    // 32 by 18 groups of 8 by 8 cover the picture exactly.
    pass.dispatchWorkgroups(Math.ceil(WIDTH / GROUP_SIZE), Math.ceil(HEIGHT / GROUP_SIZE))
    pass.end()
    this.device.queue.submit([commands.finish()])
  }

  dispose() {
    this.texture.destroy()
    this.buffer.destroy()
  }
}
