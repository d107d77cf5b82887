/** Into `target` where it has room: new memory is what costs most. */
export function joinBuffers(parts: readonly ArrayBuffer[], target?: Uint8Array<ArrayBuffer>): Uint8Array<ArrayBuffer> {
  const size = parts.reduce((sum, { byteLength }) => sum + byteLength, 0)
  const joined = target && target.length >= size ? target.subarray(0, size) : new Uint8Array(size)
  let offset = 0
  for (const part of parts) {
    joined.set(new Uint8Array(part), offset)
    offset += part.byteLength
  }
  return joined
}

/** Views of the same memory. */
export const cutBytes = (bytes: Uint8Array<ArrayBuffer>, size: number): Uint8Array<ArrayBuffer>[] =>
  Array.from({ length: Math.ceil(bytes.length / size) }, (_, i) => bytes.subarray(i * size, (i + 1) * size))
