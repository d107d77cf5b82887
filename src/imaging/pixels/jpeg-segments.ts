const MARK = 0xff
const SCAN = 0xda

/** What a JPEG tells of itself before its pixels. */
export function* listSegments(jpeg: Uint8Array): Generator<{ kind: number; content: Uint8Array }> {
  for (let at = 2; jpeg[at] === MARK && jpeg[at + 1] !== SCAN; ) {
    const end = at + 2 + jpeg[at + 2] * 256 + jpeg[at + 3]
    yield { kind: jpeg[at + 1], content: jpeg.subarray(at + 4, end) }
    at = end
  }
}
