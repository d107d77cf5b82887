import { mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { crc32, deflateSync } from 'node:zlib'
import type { Page } from 'playwright-core'
import { findPeakOf, WorkClock } from '../scripts/peak-memory.ts'
import { inlinePicture, nestedPdf, packedPage, writePdf } from '../scripts/sample-pdf.ts'
import { DICOM_TAGS } from '../src/imaging/files/dicom-tags.ts'
import { writeDicom } from '../src/imaging/files/test-dicom.ts'
import { content, REPORT } from '../src/imaging/reports/test-report.ts'
import * as inside from './app-inside.ts'

const ORIGINAL = '2'
const times = (count: number, make: (i: number) => string) => Array.from({ length: count }, (_, i) => make(i)).join('')
const draw = (parts: string, head = '') =>
  `${head}<svg xmlns="http://www.w3.org/2000/svg" width="900" height="900">${parts}</svg>`

/** Each group repeats the one before it ten times. */
const repeat = (name: string) =>
  `<g id="${name}0"><rect width="9" height="9"/></g>` +
  times(9, i => `<g id="${name}${i + 1}">${`<use href="#${name}${i}"/>`.repeat(10)}</g>`)

/** Black, and of any size in few bytes. */
function writePng(side: number): Buffer {
  const chunk = (type: string, data: Buffer) => {
    const body = Buffer.concat([Buffer.from(type), data])
    const [length, sum] = [Buffer.alloc(4), Buffer.alloc(4)]
    length.writeUInt32BE(data.length)
    sum.writeUInt32BE(crc32(body))
    return Buffer.concat([length, body, sum])
  }
  const head = Buffer.from([0, 0, 0, 0, 0, 0, 0, 0, 1, 0, 0, 0, 0])
  head.writeUInt32BE(side, 0)
  head.writeUInt32BE(side, 4)
  const pixels = deflateSync(Buffer.alloc((Math.ceil(side / 8) + 1) * side), { level: 9 })
  const start = Buffer.from('89504e470d0a1a0a', 'hex')
  return Buffer.concat([start, chunk('IHDR', head), chunk('IDAT', pixels), chunk('IEND', Buffer.alloc(0))])
}

const HUGE_PNG = writePng(16_000)

const drawing = (name: string, text: string): inside.SampleFile => ({
  ...{ name: `${name}.svg`, type: 'image/svg+xml', kind: 'Svg', thumb: ORIGINAL, content: text },
})

const series = {
  ...{ studyId: '1.2', seriesId: '1.2.9', seriesLength: 1, modality: 'SR' },
  sopClassId: '1.2.840.10008.5.1.4.1.1.88.33',
}

function writeReport(lines: number, signatures = 1) {
  const text = content('TEXT', 'Report', { [DICOM_TAGS.SR_TEXT_VALUE]: ['UT', 'a\n'.repeat(lines)] })
  const doctor = { [DICOM_TAGS.SR_VERIFYING_OBSERVER_NAME]: ['PN', 'Doe^Jane'] } as const
  return writeDicom({
    ...REPORT,
    ...content('CONTAINER', 'Thorax', {}, [text]),
    [DICOM_TAGS.SR_VERIFYING_OBSERVER_SEQUENCE]: ['SQ', Array<typeof doctor>(signatures).fill(doctor)],
  })
}

const PDF_PAGE = '<</Type/Page/Parent 2 0 R/MediaBox[0 0 9 9]>>'
/** Between its two pages it claims to have a hundred million others. */
const PDF_OBJECTS = [
  '<</Type/Catalog/Pages 2 0 R>>',
  '<</Type/Pages/Count 100000000/Kids[3 0 R 4 0 R 5 0 R]>>',
  PDF_PAGE,
  '<</Type/Pages/Count 99999998/Kids[]>>',
  PDF_PAGE,
]

const pdf = (name: string, content: Buffer): inside.SampleFile => ({
  ...{ name: `${name}.pdf`, type: 'application/pdf', kind: 'PDF', content },
})

const FILES: inside.SampleFile[] = [
  pdf('pages', writePdf(PDF_OBJECTS)),
  pdf('list', packedPage('[', '0 ', 2e7)),
  drawing('bracket', draw(repeat('p)'))),
  drawing('declared', draw(repeat('p'), '<?xml version="1.0" encoding="utf-16"?>')),
  drawing(
    'within',
    draw(`<image width="9" height="9" href="data:image/&#10;svg+xml,${encodeURIComponent(draw(repeat('p')))}"/>`),
  ),
  drawing(
    'picture',
    draw(`<image width="900" height="900" href="data:image/png;base64,${HUGE_PNG.toString('base64')}"/>`),
  ),
  drawing(
    'moving',
    draw(
      `<style>@keyframes a{to{transform:translate(9px)}}circle{animation:a 1s infinite}</style>` +
        times(100_000, i => `<circle r="5" cx="${i % 900}" cy="${i % 877}"/>`),
    ),
  ),
  { name: 'huge.png', type: 'image/png', kind: 'Image', thumb: ORIGINAL, content: HUGE_PNG },
  { name: 'lines.txt', type: 'text/plain', kind: 'Text', content: 'a\n'.repeat(1e6) },
  { name: 'report.dcm', type: 'application/dicom', kind: 'MedicalImage', content: writeReport(99_000, 2e4), series },
]

/** Each takes some of the memory that one may take. */
const createPacked = () => [
  pdf('lists', packedPage('[', '[0]', 5e6)),
  pdf('dictionaries', packedPage('[', '<<>>', 1e7)),
  pdf('letters', packedPage('(', 'a', 2e8)),
  pdf('scan', packedPage('9 0 0 9 0 0 cm ', inlinePicture(10_000, 'mask'), 1)),
  pdf('patterns', nestedPdf('/Pattern cs /P scn 0 0 9 9 re f ', 1, 9)),
]

/** Each alone may be shown. Nobody opens them all. */
const CROWD = Array.from({ length: 24 }, (_, i) =>
  drawing(
    `crowd ${i}`,
    draw(`<g id="a">${'<rect width="900" height="900"/>'.repeat(100)}</g>${'<use href="#a"/>'.repeat(190)}`),
  ),
)

const MAX_MS = 3000
/** Whatever is opened once is looked at for so long: what moves holds up the page again and again. */
const LOOK_MS = 2000
/** Between two looks: each has the page draw a frame. */
const PAUSE_MS = 100
const MAX_MEGABYTES = 300
/** After so much work, nobody waits for the page any more. */
const SILENCE_MS = 25_000

type Device = {
  page: Page
  /** Those that may draw it. */
  processes: readonly number[]
  /** Puts files into the message that is being written. */
  attach(paths: string[]): Promise<void>
}

/** When the page could draw a frame during the work, and for a while after it. */
async function listFrames(page: Page, work: () => Promise<unknown>): Promise<number[]> {
  const heart = await page.evaluateHandle(pause => {
    const heart = { frames: [Date.now()], isOver: false }
    const beat = () => {
      heart.frames.push(Date.now())
      if (!heart.isOver) setTimeout(requestAnimationFrame, pause, beat)
    }
    requestAnimationFrame(beat)
    return heart
  }, PAUSE_MS)
  await work()
  return heart.evaluate(async (heart, time) => {
    await new Promise(resolve => setTimeout(resolve, time))
    await new Promise(requestAnimationFrame)
    heart.isOver = true
    return [...heart.frames, Date.now()] // the page may have stood still since the last one
  }, LOOK_MS)
}

/** For how long the page has worked at most without a pause, in ms, and what it has held at most, in MB. */
async function measure({ page, processes }: Device, work: () => Promise<unknown>) {
  // On a busy machine a page also stands still because others are at work: that doesn't count.
  const clock = new WorkClock(processes)
  let timer: NodeJS.Timeout | undefined
  const silence = new Promise<void>(resolve => {
    timer = setInterval(() => clock.look() > SILENCE_MS && resolve(), PAUSE_MS)
  })
  let stop = Infinity
  const look = async () => {
    const frames = await listFrames(page, work)
    clock.look()
    stop = Math.max(...frames.slice(1).map((frame, i) => clock.count(frames[i], frame)))
  }
  const memory = await findPeakOf(processes, () => Promise.race([look(), silence])).finally(() => clearInterval(timer))
  return { stop, memory }
}

/** Opens one after the other. Reports are there once they are read. */
const press = (page: Page, files: inside.SampleFile[]) =>
  page.evaluate(
    async files => {
      const waitFor = async (name: string, find: () => HTMLElement | null | undefined) => {
        for (let i = 0; !find() && i < 200; i++) await new Promise(resolve => setTimeout(resolve, 50))
        if (!find()) throw new Error(`${name} can't be opened`)
        return find()!
      }
      for (const { name, isReport } of files) {
        const button = await waitFor(name, () => document.getElementById(name)?.querySelector('button'))
        button.click()
        if (isReport) await waitFor(name, () => document.querySelector(`[aria-label="${name}"] article`))
      }
    },
    files.map(({ name, series }) => ({ name, isReport: !!series })),
  )

const createAll = () => [...[...FILES, ...createPacked()].map(file => [file]), CROWD]
export const ALL_AT_ONCE = [FILES]

/** What files do to the chat that shows them, to the viewer and to a message, where that is too much. */
export async function findHeldUp(
  device: Device,
  senders: readonly string[],
  messages = createAll(),
): Promise<string[]> {
  const { page, processes, attach } = device
  const folder = await mkdtemp(join(tmpdir(), 'quorl-hostile-'))
  const found: string[] = []
  for (const [i, files] of messages.entries()) {
    const sender = senders[i % senders.length]
    const paths = files.map(({ name }) => join(folder, name))
    for (const [i, { content }] of files.entries()) await writeFile(paths[i], content)
    const places: [place: string, work: () => Promise<unknown>][] = [
      ['chat', () => inside.openChat(page, sender)],
      ['viewer', () => press(page, files)],
      [
        'chat, again',
        () => inside.openChat(page, senders[(i + 1) % senders.length]).then(() => inside.openChat(page, sender)),
      ],
      ['message', () => attach(paths)],
    ]
    await inside.storeFiles(page, sender, files)
    const rest = await findPeakOf(processes, async () => undefined)
    for (const [place, work] of places) {
      if (files === CROWD && place !== 'chat') continue
      const { stop, memory } = await measure(device, work)
      const more = memory - rest
      if (stop > MAX_MS || more > MAX_MEGABYTES)
        found.push(`${files.map(({ name }) => name).join()}, ${place}: ${Math.round(stop)} ms, ${Math.round(more)} MB`)
    }
  }
  await rm(folder, { recursive: true })
  return found
}
