import { Environment } from 'src/core/environment/environment'
import { messageOf } from 'src/core/failures/failures'
import { receivedFiles } from 'src/storage/received-files'
import type { ReadImage } from 'src/workers/image-work'
import type { ListedImage } from './disc-list'
import { imageWorker } from './image-worker'
import type { SeriesImage } from './series'
import { getSeriesKey } from './series-key'
import { findIncompleteSeries, type SeriesPlace } from './whole-series'

/** A file that may be an image; `path` tells where it lay among the others. */
export type ImageSource = { path: string; size: number; open: () => Promise<Blob> | Blob }
export type BrokenFile = { path: string; reason: string; series?: string }

export type FoundImages<Source extends ImageSource> = {
  images: SeriesImage[]
  documents: Source[]
  /** Neither images nor documents. */
  others: Source[]
  /** Lists of contents, as discs have them. */
  lists: Source[]
  broken: BrokenFile[]
  /** On the lists, but not among the files. */
  missing: ListedImage[]
  /** The private files that hold copies. Whoever asked for them discards those that found no use. */
  storedIn: string[]
  /** Series that lack an image. */
  incomplete: ReadonlySet<string>
}

/** Reading, checking and storing go on side by side, and only so many images are in memory. */
const CONCURRENCY = 6

type Options = {
  /** How much of all is done, from 0 to 1. */
  onProgress: (part: number) => void
  isOver: () => boolean
}

type Result<Source> = { source: Source; blob?: Blob; read: ReadImage }

/** Reads each file once. In browsers a copy is kept, which the owner of the file can't change. */
export async function readImages<Source extends ImageSource>(
  sources: readonly Source[],
  { onProgress, isOver }: Options,
): Promise<FoundImages<Source>> {
  const batch = crypto.randomUUID()
  const folder = Environment.isWeb && (await receivedFiles.isSupported()) ? receivedFiles.folder : undefined
  const total = sources.reduce((sum, { size }) => sum + size, 0) || 1
  const results: Result<Source>[] = []
  let size = 0
  let next = 0
  const takeOn = async () => {
    while (next < sources.length && !isOver()) {
      const index = next++
      const source = sources[index]
      results[index] = { source, ...(await readSource(source, batch, folder)) }
      size += source.size
      onProgress(size / total)
    }
  }
  await Promise.all(Array.from({ length: CONCURRENCY }, takeOn))
  const storedIn = await imageWorker.run('closeBatch', batch)
  try {
    if (isOver()) throw new Error('Nobody waits for these images any more')
    const open = async (name: string) => [name, await receivedFiles.openStored(name)] as const
    return { storedIn, ...sortOut(results, new Map(await Promise.all(storedIn.map(open)))) }
  } catch (error) {
    await receivedFiles.discard(storedIn)
    throw error
  }
}

async function readSource({ open }: ImageSource, batch: string, folder: string | undefined) {
  try {
    const file = await open()
    const read = await imageWorker.run('readImage', { file, batch, folder })
    if (read.kind === 'image' && read.place) receivedFiles.noteWritten(read.place.name)
    // What has been copied, or is no image, needn't be kept.
    if (read.kind !== 'image' || read.place) return { read }
    return { read, blob: read.head ? new Blob([read.head, file]) : file }
  } catch (error) {
    return { read: { kind: 'broken', reason: messageOf(error) } as const }
  }
}

function findMissing(listed: readonly ListedImage[], images: readonly SeriesImage[]): ListedImage[] {
  const found = new Set(images.map(({ info }) => info.sopInstanceId))
  return listed.filter(({ instance }) => !found.has(instance))
}

function sortOut<Source extends ImageSource>(results: readonly Result<Source>[], stored: ReadonlyMap<string, Blob>) {
  const images: SeriesImage[] = []
  const places: SeriesPlace[] = []
  const broken: BrokenFile[] = []
  const listed: ListedImage[] = []
  const rest: Record<'document' | 'other' | 'directory', Source[]> = { document: [], other: [], directory: [] }
  for (const { source, blob, read } of results) {
    if (read.kind === 'image') {
      const { info, hash, crc, place } = read
      const content = place ? stored.get(place.name)?.slice(place.offset, place.offset + place.size) : blob
      if (!content) throw new Error('What the worker had stored is gone')
      images.push({ info, hash, crc, content, storedIn: place?.name })
      places.push({ path: source.path, series: getSeriesKey(info) })
    } else if (read.kind === 'broken') broken.push({ path: source.path, reason: read.reason, series: read.series })
    else rest[read.kind].push(source)
    if (read.kind === 'directory') listed.push(...read.listed)
  }
  const { document: documents, other: others, directory: lists } = rest
  // Beside images, a file without content is one that was copied badly.
  const empty = others.filter(({ path, size }) => !size && findIncompleteSeries(places, [{ path }]).size)
  broken.push(...empty.map(({ path }) => ({ path, reason: 'It is empty' })))
  const missing = findMissing(listed, images)
  const cut = new Set(missing.map(({ series }) => series))
  const lacking = images.filter(({ info }) => cut.has(info.seriesId)).map(({ info }) => getSeriesKey(info))
  const incomplete = new Set([...findIncompleteSeries(places, broken), ...lacking])
  return { images, documents, others, lists, broken, missing, incomplete }
}
