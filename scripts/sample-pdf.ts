import { constants, deflateRawSync, deflateSync } from 'node:zlib'

type Options = {
  pages: number
  /** An address on the first page, and a link to the last one below it. */
  link?: string
  /** Runs when the document opens, in programs that run scripts. */
  script?: string
  /** Nobody knows the password. */
  locked?: boolean
  size?: [width: number, height: number]
  /** Pages hold nothing but a scan, which can't be decoded. */
  scanned?: boolean
}

const LINES = 40
const LOCK = `/ID[<00><00>]/Encrypt<</Filter/Standard/V 1/R 2/P -4/O(${'x'.repeat(32)})/U(${'x'.repeat(32)})>>`

/** A document with text on every page. */
export function samplePdf({
  pages,
  link,
  script,
  locked,
  scanned,
  size: [width, height] = [595, 842],
}: Options): Buffer {
  const objects: string[] = []
  const add = (content: string) => `${objects.push(content)} 0 R`
  add(`<</Type/Catalog/Pages 2 0 R${script ? `/OpenAction<</S/JavaScript/JS(${script})>>` : ''}>>`)
  add('') // the pages are known at the end
  const font = add('<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>')
  const scan = add(
    '<</Type/XObject/Subtype/Image/Width 800/Height 800/ColorSpace/DeviceGray/BitsPerComponent 8/Filter/JPXDecode/Length 4>>stream\nscan\nendstream',
  )
  const firstPage = objects.length + 2
  const numberOf = (page: number) => `${firstPage + (page - 1) * 2} 0 R`
  for (let page = 1; page <= pages; page++) {
    const lines = Array.from(
      { length: LINES },
      (_, i) => `(Line ${i + 1}: no enlarged lymph nodes, no effusion.) Tj T*`,
    )
    const text = scanned
      ? `${width} 0 0 ${height} 0 0 cm /S Do`
      : `BT /F 24 Tf 16 TL 50 ${height - 80} Td (Page ${page}) Tj /F 11 Tf T* T* ${lines.join(' ')} ET`
    const contents = add(`<</Length ${text.length}>>stream\n${text}\nendstream`)
    const links =
      link && page === 1
        ? `/Annots[<</Type/Annot/Subtype/Link/Rect[50 40 150 60]/A<</S/URI/URI(${link})>>>>
           <</Type/Annot/Subtype/Link/Rect[50 10 150 30]/Dest[${numberOf(pages)}/Fit]>>]`
        : ''
    add(
      `<</Type/Page/Parent 2 0 R/MediaBox[0 0 ${width} ${height}]/Contents ${contents}/Resources<</Font<</F ${font}>>/XObject<</S ${scan}>>>>${links}>>`,
    )
  }
  const kids = Array.from({ length: pages }, (_, i) => numberOf(i + 1))
  objects[1] = `<</Type/Pages/Count ${pages}/Kids[${kids.join(' ')}]>>`

  let file = '%PDF-1.4\n'
  const places = objects.map((object, i) => {
    const place = file.length
    file += `${i + 1} 0 obj${object}endobj\n`
    return `${String(place).padStart(10, '0')} 00000 n \n`
  })
  const table = `xref\n0 ${objects.length + 1}\n0000000000 65535 f \n${places.join('')}`
  return Buffer.from(
    `${file}${table}trailer<</Size ${objects.length + 1}/Root 1 0 R${locked ? LOCK : ''}>>\nstartxref\n${file.length}\n%%EOF`,
    'latin1',
  )
}

/** A document of these objects. Readers find them without a table, too. */
export const writePdf = (objects: readonly (string | Buffer)[]) =>
  Buffer.concat([
    Buffer.from('%PDF-1.4\n'),
    ...objects.flatMap((object, i) => [`${i + 1} 0 obj`, object, 'endobj\n'].map(part => Buffer.from(part as string))),
    Buffer.from('trailer<</Root 1 0 R>>'),
  ])

type Repeated = [start: string, part: string, count: number]

const MEBIBYTE = 2 ** 20
/** Of the checksum behind packed bytes. */
const MODULUS = 65_521

/** Packs a MiB once and repeats that: all parts at once would take seconds, most of them to get the memory. */
function packRepeated(...[start, part, count]: Repeated): Buffer {
  const most = Math.ceil(MEBIBYTE / part.length)
  const blocks: [text: string, count: number][] = [
    [start, 1],
    [part.repeat(most), Math.floor(count / most)],
    [part.repeat(count % most), 1],
  ]
  let [sum, sumOfSums] = [1, 0]
  const packed = blocks.flatMap(([text, count]) => {
    const bytes = Buffer.from(text)
    const whole = deflateSync(bytes)
    const [ownSumOfSums, ownSum] = [whole.readUInt16BE(whole.length - 4), whole.readUInt16BE(whole.length - 2)]
    for (let i = 0; i < count; i++) {
      sumOfSums = (sumOfSums + ownSumOfSums + bytes.length * (sum + MODULUS - 1)) % MODULUS
      sum = (sum + ownSum + MODULUS - 1) % MODULUS
    }
    return Array<Buffer>(count).fill(deflateRawSync(bytes, { finishFlush: constants.Z_FULL_FLUSH }))
  })
  const end = Buffer.from(Uint16Array.of(sumOfSums, sum).buffer).swap16()
  return Buffer.concat([Buffer.of(0x78, 0x9c), ...packed, deflateRawSync(Buffer.of()), end])
}

/** Each page repeats a part. Packed, that takes next to nothing. */
export function packedPages(...pages: Repeated[]): Buffer {
  const objects = pages.flatMap(([start, part, count], i) => {
    const packed = packRepeated(start, part, count)
    const font = '<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>'
    const page = `<</Type/Page/Parent 2 0 R/MediaBox[0 0 9 9]/Contents ${2 * i + 4} 0 R/Resources<</Font<</F${font}>>>>>>`
    const head = `<</Filter/FlateDecode/Length ${packed.length}>>stream\n`
    return [page, Buffer.concat([Buffer.from(head), packed, Buffer.from('\nendstream ')])]
  })
  const kids = pages.map((_, i) => `${2 * i + 3} 0 R`).join(' ')
  return writePdf(['<</Type/Catalog/Pages 2 0 R>>', `<</Type/Pages/Count ${pages.length}/Kids[${kids}]>>`, ...objects])
}

export const packedPage = (...page: Repeated) => packedPages(page)

const AREA = '0 0 9 9 re f '

const PICTURES = { mask: ['/IM true', 1], black: ['/CS/G/BPC 8', 8], colour: ['/CS/RGB/BPC 8', 24] } as const

/** Fills the unit square in the language of pages. The points of a mask lie like a chessboard: no line can replace it. */
export function inlinePicture(side: number, kind: keyof typeof PICTURES): string {
  const [head, bits] = PICTURES[kind]
  const length = Math.ceil((side * bits) / 8)
  const rows = Array.from({ length: side }, (_, y) => Buffer.alloc(length, kind === 'mask' ? 0x55 << (y % 2) : 0))
  return `BI/W ${side}/H ${side}${head}/F[/AHx/Fl] ID ${deflateSync(Buffer.concat(rows)).toString('hex')}> EI `
}

/**
 * A page draws a part so many times, whose pattern and whose letter each draw ten times what is one level below them, the
 * lowest ones an area.
 */
export function nestedPdf(part: string, count: number, levels: number, area = AREA): Buffer {
  const stream = (head: string, text: string) => `<<${head}/Length ${text.length}>>stream\n${text}\nendstream `
  const numbers = Array.from({ length: levels }, (_, i) => 5 + 3 * i)
  const resources = (number = 5 + 3 * levels) =>
    number > numbers.at(-1)! ? '' : `/Resources<</Pattern<</P ${number} 0 R>>/Font<</F ${number + 1} 0 R>>>>`
  return writePdf([
    '<</Type/Catalog/Pages 2 0 R>>',
    '<</Type/Pages/Count 1/Kids[3 0 R]>>',
    `<</Type/Page/Parent 2 0 R/MediaBox[0 0 9 9]/Contents 4 0 R${resources(5)}>>`,
    stream('', part.repeat(count)),
    ...numbers.flatMap(number => {
      const text = number === numbers.at(-1) ? area : part.repeat(10)
      const tile = `/PatternType 1/PaintType 1/TilingType 1/BBox[0 0 9 9]/XStep 9/YStep 9${resources(number + 3)}`
      const font = `/Type/Font/Subtype/Type3/FontBBox[0 0 9 9]/FontMatrix[1 0 0 1 0 0]/FirstChar 97/LastChar 97/Widths[0]`
      const letters = `/CharProcs<</a ${number + 2} 0 R>>/Encoding<</Differences[97/a]>>${resources(number + 3)}`
      return [stream(tile, text), `<<${font}${letters}>>`, stream('', `0 0 d0 ${text}`)]
    }),
  ])
}
