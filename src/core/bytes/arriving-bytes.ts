import { freeMemory } from './free-memory'

/** Of a whole segment of a file. */
const USUAL_SIZE = 1024 * 1024

/** Used again and again: new memory costs more than copying into it. */
const spare: ArrayBuffer[] = []

/** For memory whose content nobody needs any more. */
export function reuseMemory(memory: ArrayBuffer) {
  if (memory.byteLength === USUAL_SIZE) spare.push(memory)
}

/** Puts parts together while they come: nothing is left to do when the last one is there. */
export class ArrivingBytes {
  private memory = new Uint8Array()
  size = 0

  /** The part is given away. */
  add(part: ArrayBuffer) {
    const end = this.size + part.byteLength
    if (end > this.memory.length) this.grow(end)
    this.memory.set(new Uint8Array(part), this.size)
    this.size = end
    freeMemory(part)
  }

  private grow(size: number) {
    const old = this.memory
    const memory = size > USUAL_SIZE ? undefined : spare.pop()
    this.memory = new Uint8Array(memory ?? new ArrayBuffer(Math.max(size, 2 * old.length, USUAL_SIZE)))
    this.memory.set(old.subarray(0, this.size))
    reuseMemory(old.buffer)
  }

  /** All of it, and nothing of what the memory held before. */
  take(): ArrayBuffer {
    const { buffer } = this.memory
    if (this.size === buffer.byteLength) return buffer
    const whole = buffer.slice(0, this.size)
    reuseMemory(buffer)
    return whole
  }
}
