import type {
  PageViewport,
  PDFDataRangeTransport,
  PDFDocumentLoadingTask,
  PDFDocumentProxy,
  PDFPageProxy,
} from 'pdfjs-dist'
import { whenIdle } from 'src/core/loading/program-parts'
import { fetchRange, getBlobFromUrl, getFileSizeFromUrl } from './addresses'
import { findBlob } from './blob-addresses'

/** Fonts and letters that documents may leave out, and decoders of their pictures. */
const ADDITIONS: Record<string, string> = import.meta.glob(
  [
    '/node_modules/pdfjs-dist/cmaps/*.bcmap',
    '/node_modules/pdfjs-dist/standard_fonts/*.{pfb,ttf}',
    '/node_modules/pdfjs-dist/wasm/{jbig2,openjpeg}.wasm',
  ],
  { eager: true, query: '?url&no-inline', import: 'default' },
)
const ADDRESSES = new Map(Object.entries(ADDITIONS).map(([path, url]) => [path.slice(path.lastIndexOf('/') + 1), url]))

class Additions {
  async fetch({ filename }: { filename: string }): Promise<Uint8Array> {
    const file = await getBlobFromUrl(ADDRESSES.get(filename) ?? '')
    if (!file) throw new Error(`${filename} is missing`)
    return new Uint8Array(await file.arrayBuffer())
  }
}

/** Larger documents are read where somebody looks at them. */
const READ_AT_ONCE = 32 * 1024 ** 2
const PIECE_SIZE = 256 * 1024

/** Documents only claim how many they have. Each takes its place in the viewer. */
const MAX_PAGES = 10_000

/** Of a picture: larger ones are made smaller. A scan of A3 has as many at 300 dpi, one of A4 at 420. */
const MAX_POINTS = 1.75e7
/** Of a picture in a preview. */
const FEW_POINTS = 2e6

type ReadPart = (start: number, length: number) => Promise<Blob | null>

async function givePart(transport: PDFDataRangeTransport, read: ReadPart, start: number, end: number) {
  const part = await read(start, end - start)
  if (!part) throw new Error('The document can’t be read any further')
  transport.onDataRange(start, new Uint8Array(await part.arrayBuffer()))
}

async function openFile(url: string): Promise<{ size: number; read: ReadPart }> {
  const size = url.startsWith('blob:') ? null : await getFileSizeFromUrl(url)
  if (size) return { size, read: (start, length) => fetchRange(url, start, length) }
  const blob = findBlob(url) ?? (await getBlobFromUrl(url))
  if (!blob) throw new Error('The document is not there')
  return { size: blob.size, read: async (start, length) => blob.slice(start, start + length) }
}

export type PdfLibrary = typeof import('./pdf-library')
export type PdfFile = { document: PDFDocumentProxy; library: PdfLibrary }

type Objects = Iterable<[id: string, data: unknown]>

/**
 * Whether a page was drawn without a picture that could not be decoded, of a scanned letter all, or cut short as it has too
 * much. PDF.js says nothing; see scripts/vite/mended-pdf.ts.
 */
export function lacksPart({ objs, commonObjs }: PDFPageProxy): boolean {
  return [...(objs as unknown as Objects), ...(commonObjs as unknown as Objects)].some(([, data]) => data === null)
}

/**
 * Draws a page as for a print: that goes on while nobody looks at the window. What else waits has its turn in between.
 * Answers whether the page is whole.
 */
export async function drawUnseen(
  page: PDFPageProxy,
  canvas: HTMLCanvasElement,
  viewport: PageViewport,
): Promise<boolean> {
  const drawing = page.render({ canvas, viewport, intent: 'print' })
  drawing.onContinue = (proceed: () => void) => {
    const { port1, port2 } = new MessageChannel() // a timer would wait for a second
    port1.onmessage = () => {
      port1.close()
      proceed()
    }
    port2.postMessage(null)
  }
  await drawing.promise
  const isWhole = !lacksPart(page)
  page.cleanup()
  return isWhole
}

const startWorker = () => new Worker(new URL('../../workers/pdf-worker.ts', import.meta.url), { type: 'module' })

const READY_MS = 60_000
let ready: { worker: Worker; timer: ReturnType<typeof setTimeout> } | undefined

function takeWorker(): Worker {
  clearTimeout(ready?.timer)
  const worker = ready?.worker ?? startWorker()
  ready = undefined
  return worker
}

/** Somebody may open a document soon: to start its worker takes longer than to draw a page. */
export function preparePdf() {
  const worker = takeWorker()
  const timer = setTimeout(() => {
    ready = undefined
    worker.terminate()
  }, READY_MS)
  ready = { worker, timer }
}

/** How long a worker may take to clean up; one that got caught in a document never would. */
const FAREWELL_MS = 1000

type Reader = { port: Worker; tasks: PDFDocumentLoadingTask[]; pages: number }
/** What ends together has one: a series may have a thousand documents. */
const readers = new WeakMap<AbortSignal, Reader>()

function takeReader(signal: AbortSignal, onFailure: (error: unknown) => void): Reader {
  const known = readers.get(signal)
  if (known) return known
  const port = takeWorker()
  const reader: Reader = { port, tasks: [], pages: 0 }
  readers.set(signal, reader)
  const end = async () => {
    const ended = Promise.all(reader.tasks.map(task => task.destroy()))
    await Promise.race([ended, new Promise(resolve => setTimeout(resolve, FAREWELL_MS))])
    port.terminate()
    preparePdf()
  }
  signal.addEventListener('abort', () => void end())
  port.addEventListener('error', ({ message }) => onFailure(new Error(message)))
  return reader
}

/**
 * Opens a document until the signal ends it. Whatever it does happens in a worker, which ends with it; scripts in it never
 * run. `onFailure`: it can't be read, now or later. A preview takes less memory.
 */
export async function openPdf(
  url: string,
  signal: AbortSignal,
  onFailure: (error: unknown) => void,
  isPreview = false,
): Promise<PdfFile | null> {
  const reader = takeReader(signal, onFailure)
  try {
    const [library, { size, read }] = await Promise.all([import('./pdf-library'), openFile(url)])
    const whole = size <= READ_AT_ONCE ? await (await read(0, size))?.arrayBuffer() : null
    if (signal.aborted) return null
    const range = new library.PDFDataRangeTransport(size, null)
    range.requestDataRange = (start, end) => void givePart(range, read, start, end).catch(onFailure)
    const task = library.getDocument({
      ...(whole ? { data: new Uint8Array(whole) } : { range }),
      worker: library.PDFWorker.create({ port: reader.port }),
      BinaryDataFactory: Additions,
      canvasMaxAreaInBytes: 4 * (isPreview ? FEW_POINTS : MAX_POINTS),
      verbosity: 0, // what a damaged document lacks is of no use to anybody
      rangeChunkSize: PIECE_SIZE,
      disableAutoFetch: true,
      disableStream: true,
    })
    reader.tasks.push(task)
    const document = await task.promise
    reader.pages += document.numPages
    if (reader.pages > MAX_PAGES) throw new Error(`It claims to have ${document.numPages} pages`)
    whenIdle(preparePdf)
    return signal.aborted ? null : { document, library }
  } catch (error) {
    if (!signal.aborted) onFailure(error)
    return null
  }
}
