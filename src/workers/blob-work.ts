import { sha256 } from 'src/core/bytes/sha256'
import { FILE_CHUNK_SIZE } from 'src/core/media/file-types'

type Reading = { blob: Blob; offset: number; stream: ReadableStreamBYOBReader | null }
type Piece = { id: string; blob?: Blob; offset: number; memory: ArrayBuffer }

const open = new Map<string, Reading>()

/** From here on in one go, which is faster than part by part. Not every browser can fill given memory. */
function openStream(blob: Blob): ReadableStreamBYOBReader | null {
  try {
    return blob.stream().getReader({ mode: 'byob' })
  } catch {
    return null
  }
}

async function fill(stream: ReadableStreamBYOBReader, memory: ArrayBuffer, size: number): Promise<ArrayBuffer> {
  for (let length = 0; length < size; ) {
    // What is given is gone here, and comes back.
    const { value, done } = await stream.read(new Uint8Array(memory, length, size - length))
    if (done) throw new Error('The file has become shorter')
    memory = value.buffer
    length += value.length
  }
  return memory
}

/** One that has failed refuses this too. */
const letGo = (stream?: ReadableStreamBYOBReader | null) => void stream?.cancel().catch(() => undefined)

/** Files that are read piece by piece. */
export const blobWork = {
  /** Fills the memory with what follows the offset, and tells how much that is. The first call brings the file. */
  async readBlob({ id, blob, offset, memory }: Piece): Promise<[ArrayBuffer, number]> {
    if (blob) open.set(id, { blob, offset: 0, stream: null })
    const reading = open.get(id)
    if (!reading) throw new Error('The file is not open')
    if (!reading.stream || offset !== reading.offset) {
      letGo(reading.stream)
      reading.stream = openStream(reading.blob.slice(offset))
    }
    const size = Math.max(0, Math.min(memory.byteLength, reading.blob.size - offset))
    reading.offset = offset + size
    if (reading.stream) return [await fill(reading.stream, memory, size), size]
    return [await reading.blob.slice(offset, offset + size).arrayBuffer(), size]
  },

  async closeBlob({ id }: { id: string }): Promise<void> {
    letGo(open.get(id)?.stream)
    open.delete(id)
  },

  /** An image can be larger than what fits into the memory in one go. */
  async hashBlob(blob: Blob): Promise<string> {
    if (blob.size <= FILE_CHUNK_SIZE) return sha256(await blob.arrayBuffer())
    const { createSHA256 } = await import('hash-wasm')
    const hasher = (await createSHA256()).init()
    for (let offset = 0; offset < blob.size; offset += FILE_CHUNK_SIZE)
      hasher.update(new Uint8Array(await blob.slice(offset, offset + FILE_CHUNK_SIZE).arrayBuffer()))
    return hasher.digest()
  },
}
