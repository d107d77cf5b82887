const MARK = 0xff
const SCAN = 0xda
/** Between those that begin an image, they have other meanings. */
const [FIRST_FRAME, LAST_FRAME, OTHERS] = [0xc0, 0xcf, [0xc4, 0xc8, 0xcc]]

/** What a JPEG tells of itself before its pixels. */
export function* listSegments(jpeg: Uint8Array): Generator<{ kind: number; content: Uint8Array }> {
  for (let at = 2; jpeg[at] === MARK && jpeg[at + 1] !== SCAN; ) {
    const end = at + 2 + jpeg[at + 2] * 256 + jpeg[at + 3]
    yield { kind: jpeg[at + 1], content: jpeg.subarray(at + 4, end) }
    at = end
  }
}

/** Fails for a JPEG of another size than its file tells: to unpack a small one could take hours. */
export function checkJpegSize(jpeg: Uint8Array, { rows, columns }: { rows: number; columns: number }) {
  for (const { kind, content } of listSegments(jpeg)) {
    if (kind < FIRST_FRAME || kind > LAST_FRAME || OTHERS.includes(kind)) continue
    const [height, width] = [1, 3].map(at => content[at] * 256 + content[at + 1])
    if (height !== rows || width !== columns) throw new Error(`It has ${width} × ${height} pixels`)
  }
}
