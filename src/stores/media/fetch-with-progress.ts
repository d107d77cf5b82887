/** Reads a file and tells the percentage that has arrived. */
export async function fetchWithProgress(url: string, tell: (progress: number) => void): Promise<Blob> {
  tell(0)
  const response = await fetch(url)
  if (!response.ok || !response.body) throw new Error(`Status ${response.status}`)
  // Without a usable length the percentage stays at 0 to the end, since any count divided by
  // Infinity is 0.
  const size = Number(response.headers.get('Content-Length')) || Infinity
  const pieces: Uint8Array<ArrayBuffer>[] = []
  let arrived = 0
  const reader = response.body.getReader()
  for (;;) {
    const { done, value } = await reader.read()
    if (done) return new Blob(pieces, { type: response.headers.get('Content-Type') ?? '' })
    pieces.push(value)
    arrived += value.length
    // More can arrive than the header has announced, as with a compressed answer: 300 bytes of 200
    // tell 100, not 150.
    tell(Math.min((arrived / size) * 100, 100))
  }
}
