/** As many as hold so many bytes; the rest of the stream is let go. */
export async function readChunks(stream: ReadableStream<Uint8Array<ArrayBuffer>>, length: number) {
  const reader = stream.getReader()
  const chunks: Uint8Array<ArrayBuffer>[] = []
  for (let count = 0; count < length; ) {
    const { done, value } = await reader.read()
    if (done) return chunks
    chunks.push(value)
    count += value.byteLength
  }
  await reader.cancel()
  return chunks
}
