import { freeMemory } from 'src/core/bytes/free-memory'

const MEGABYTE = new Blob([new Uint8Array(1e6)])

const memory = {
  /** Reads as many megabytes and frees each. */
  async readAndFree(count: number) {
    for (let i = 0; i < count; i++) freeMemory(await MEGABYTE.arrayBuffer())
  },
}
export type Memory = typeof memory
Object.assign(globalThis, { memory })
