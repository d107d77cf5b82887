import { Environment } from 'src/core/environment'
import { messageOf } from 'src/core/failures'
import { receivedFiles } from 'src/storage/received-files'
import type { ReadImage } from 'src/workers/image-work'
import { ImageWorker } from './image-worker'
import { getSeriesKey, type SeriesImage } from './series'
import { findIncompleteSeries } from './whole-series'

/** A file that may be an image; `path` tells where it lay among the others. */
export type ImageSource = { path: string; size: number; open: () => Promise<Blob> | Blob }
export type BrokenFile = { path: string; reason: string; series?: string }

export type FoundImages = {
  images: SeriesImage[]
  documents: { name: string; blob: Blob }[]
  /** Neither images nor documents. */
  others: ImageSource[]
  /** Lists of contents, as discs have them. */
  lists: ImageSource[]
  broken: BrokenFile[]
  /** The private files that hold copies. Whoever asked for them discards those that found no use. */
  storedIn: string[]
  /** Series that lack an image. */
  incomplete: ReadonlySet<string>
}

/** Reading, checking and storing go on side by side, and only so many images are in memory. */
const CONCURRENCY = 6

const worker = new ImageWorker()

type Options = {
  /** How much of all is done, from 0 to 1. */
  onProgress: (part: number) => void
  isOver: () => boolean
}

/** Reads each file once. In browsers a copy is kept, which the owner of the file can't change. */
export async function readImages(
  sources: readonly ImageSource[],
  { onProgress, isOver }: Options,
): Promise<FoundImages> {
  const batch = crypto.randomUUID()
  const folder = Environment.isWeb && (await receivedFiles.isSupported()) ? receivedFiles.folder : undefined
  const total = sources.reduce((sum, { size }) => sum + size, 0) || 1
  const results: { source: ImageSource; blob?: Blob; read: ReadImage }[] = []
  let size = 0
  let next = 0
  const takeOn = async () => {
    while (next < sources.length && !isOver()) {
      const index = next++
      const source = sources[index]
      results[index] = await readSource(source, batch, folder)
      size += source.size
      onProgress(size / total)
    }
  }
  await Promise.all(Array.from({ length: CONCURRENCY }, takeOn))
  const storedIn = await worker.run('closeBatch', batch)
  if (isOver()) {
    await receivedFiles.discard(storedIn)
    throw new Error('Nobody waits for these images any more')
  }
  const open = async (name: string) => [name, await receivedFiles.openStored(name)] as const
  return { storedIn, ...sortOut(results, new Map(await Promise.all(storedIn.map(open)))) }
}

async function readSource(source: ImageSource, batch: string, folder: string | undefined) {
  try {
    const blob = await source.open()
    const read = await worker.run('readImage', { file: blob, batch, folder })
    // What has been copied needn't be kept.
    return { source, read, blob: read.kind === 'image' && read.place ? undefined : blob }
  } catch (error) {
    return { source, read: { kind: 'broken', reason: messageOf(error) } as const }
  }
}

function sortOut(
  results: readonly { source: ImageSource; blob?: Blob; read: ReadImage }[],
  stored: ReadonlyMap<string, Blob>,
): Omit<FoundImages, 'storedIn'> {
  const found = { images: [], documents: [], others: [], lists: [], broken: [] } as Omit<
    FoundImages,
    'incomplete' | 'storedIn'
  >
  const places: { path: string; series: string }[] = []
  const empty: { path: string }[] = []
  for (const { source, blob, read } of results) {
    const { path, size } = source
    if (read.kind === 'image') {
      const { info, hash, crc, place } = read
      const copy = place && stored.get(place.name)?.slice(place.offset, place.offset + place.size)
      const content = copy ?? blob
      if (!content) throw new Error('The worker has lost what it had stored')
      found.images.push({ info, hash, crc, content, storedIn: place?.name })
      places.push({ path, series: getSeriesKey(info) })
    } else if (read.kind === 'document') found.documents.push({ name: path.split('/').at(-1)!, blob: blob! })
    else if (read.kind === 'broken') found.broken.push({ path, reason: read.reason, series: read.series })
    else found[read.kind === 'directory' ? 'lists' : 'others'].push(source)
    if (!size) empty.push({ path })
  }
  return { ...found, incomplete: findIncompleteSeries(places, [...found.broken, ...empty]) }
}
