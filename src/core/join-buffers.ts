/** Into `target` where it has room: new memory is what costs most. */
export function joinBuffers(parts: readonly ArrayBuffer[], target?: Uint8Array<ArrayBuffer>): Uint8Array<ArrayBuffer> {
  const size = parts.reduce((sum, { byteLength }) => sum + byteLength, 0)
  // A view into the target, not a copy: the next write there changes this result too.
  const joined = target && target.length >= size ? target.subarray(0, size) : new Uint8Array(size)
  let offset = 0
  for (const part of parts) {
    joined.set(new Uint8Array(part), offset)
    offset += part.byteLength
  }
  return joined
}

/**
 * The last piece may be shorter: 10 bytes by 4 give 4, 4 and 2. An empty buffer gives none.
 */
export const cutBuffer = (buffer: ArrayBuffer, size: number): ArrayBuffer[] =>
  Array.from({ length: Math.ceil(buffer.byteLength / size) }, (_, i) => buffer.slice(i * size, (i + 1) * size))
