import { Inflate } from 'pako'

/** Unpacks deflated bytes, behind those of `start`. Fails for what would take more than `limit` bytes: it can grow a thousandfold. */
export function inflate(bytes: Uint8Array, limit: number, start = new Uint8Array()): Uint8Array<ArrayBuffer> {
  const inflater = new Inflate({ raw: true, chunkSize: 1024 * 1024 })
  const chunks = [start]
  let size = start.length
  inflater.onData = chunk => {
    size += chunk.length
    if (size > limit) throw new Error(`It would unpack to more than ${limit} bytes`)
    chunks.push(chunk)
  }
  inflater.push(bytes, true)
  if (inflater.err || !inflater.ended) throw new Error(inflater.msg || 'The packed data ends too early')
  const whole = new Uint8Array(size)
  for (let offset = 0; chunks.length; ) {
    const chunk = chunks.shift()!
    whole.set(chunk, offset)
    offset += chunk.length
  }
  return whole
}
