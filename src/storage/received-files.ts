import { orNothing } from 'src/core/failures/failures'
import { reuseMemory } from 'src/core/bytes/arriving-bytes'
import { orderSegments } from 'src/core/bytes/segments'
import type { OnProgress } from './files-api'
import { MediaWorker } from './media/media-worker'

/** In the browser's private file system. */
const FOLDER = 'received'

/** Where in its file each segment lies: as they came. */
type Arriving = { name: string; size: number; segments: Map<number, { start: number; end: number }> }

const writer = new MediaWorker()
const arriving = new Map<string, Arriving>()
/** A content can lie in several private files, and a private file can hold several contents. */
const complete = new Map<string, { names: readonly string[]; content: Blob; hash?: string | null }>()
/** Contents that are nowhere yet, but lie in private files already. */
const composed = new WeakMap<Blob, readonly string[]>()
/** All private files that may be there: what a study was copied into belongs to no path until it is attached. */
const written = new Set<string>()
let supported: Promise<boolean> | undefined

const openFolder = async () => (await navigator.storage.getDirectory()).getDirectoryHandle(FOLDER, { create: true })

async function removeFile(name: string) {
  await orNothing(async () => (await openFolder()).removeEntry(name))
  written.delete(name)
}

/** Neighbours that lie side by side are one piece. */
function findPieces({ segments }: Arriving): { start: number; end: number }[] {
  const pieces: { start: number; end: number }[] = []
  for (const number of orderSegments([...segments.keys()].map(String))) {
    const { start, end } = segments.get(Number(number))!
    const last = pieces.at(-1)
    if (last?.end === start) last.end = end
    else pieces.push({ start, end })
  }
  return pieces
}

/** Those that no path needs any more. */
async function removeUnused(names: Iterable<string>) {
  const used = new Set(Array.from(complete.values()).flatMap(file => file.names))
  for (const name of new Set(names)) {
    if (used.has(name)) continue
    await writer.run('closeReceived', { name })
    await removeFile(name)
  }
}

async function forget(paths: readonly string[]) {
  const names = paths.flatMap(path => [arriving.get(path)?.name ?? [], complete.get(path)?.names ?? []].flat())
  for (const path of paths) for (const files of [arriving, complete]) files.delete(path)
  await removeUnused(names)
}

const openStored = async (name: string) => (await (await openFolder()).getFileHandle(name)).getFile()

/**
 * What arrives in a browser, or is taken from its device: written once, where it stays, in the browser's private file
 * system. As everything in a browser it ends with the page; what belongs where is kept in memory.
 */
export const receivedFiles = {
  /** Some browsers have no such place, or none in private windows that would last as long as the window. */
  isSupported: (): Promise<boolean> =>
    (supported ??= openFolder()
      .then(() => writer.run('areFilesOnDisk', FOLDER))
      .catch(() => false)),

  async write(path: string, segment: number, memory: ArrayBuffer): Promise<void> {
    const file: Arriving = arriving.get(path) ?? { name: crypto.randomUUID(), size: 0, segments: new Map() }
    arriving.set(path, file)
    written.add(file.name)
    const start = file.size
    const end = start + memory.byteLength
    file.size = end
    const call = { folder: FOLDER, name: file.name, segment, offset: start, data: new Uint8Array(memory) }
    for (const done of await writer.run('writeReceived', call, [memory])) reuseMemory(done)
    file.segments.set(segment, { start, end })
  },

  count: (path: string): number => arriving.get(path)?.segments.size ?? 0,

  getHash: async (path: string, size: number): Promise<string | null> =>
    writer.run('endReceivedDigest', { file: arriving.get(path)?.name ?? '', size }),

  async join(path: string, target: string, type: string): Promise<void> {
    const file = arriving.get(path)
    if (!file) throw new Error('No segments')
    const { name } = file
    const pieces = findPieces(file)
    await writer.run('closeReceived', { name })
    const stored = await openStored(name)
    const content = new Blob(
      pieces.map(({ start, end }) => stored.slice(start, end)),
      { type },
    )
    arriving.delete(path)
    complete.set(target, { names: [name], content })
  },

  /** A copy of a file that its owner may change or delete. */
  async copy(blob: Blob, path: string, onProgress?: OnProgress): Promise<void> {
    const name = crypto.randomUUID()
    written.add(name)
    const { port1: news, port2: teller } = new MessageChannel()
    news.onmessage = ({ data }) => onProgress?.(data)
    try {
      const hash = await writer.run('copyBlob', { folder: FOLDER, name, blob, teller }, [teller])
      const stored = await openStored(name)
      complete.set(path, { names: [name], content: stored.slice(0, stored.size, blob.type), hash })
    } catch (error) {
      await removeFile(name)
      throw error
    } finally {
      news.close()
    }
  },

  /** For those who write private files themselves. */
  folder: FOLDER,
  openStored,
  noteWritten: (name: string) => void written.add(name),

  /** Tells that a content lies in these private files: storing it copies nothing. */
  setPlace(content: Blob, names: readonly string[]) {
    composed.set(content, names)
  },
  hasPlace: (content: Blob): boolean => composed.has(content),
  /** For small ones that are soon read again: the browser's database would take longer than drawing them. */
  keepInMemory(path: string, content: Blob) {
    complete.set(path, { names: [], content })
  },
  adopt(path: string, content: Blob) {
    complete.set(path, { names: composed.get(content)!, content })
  },
  /** Of what was written, only what has found a path stays. */
  discard: removeUnused,

  /** Whether it lies in private files, which several paths can name. */
  isShareable: (path: string): boolean => Boolean(complete.get(path)?.names.length),
  share(path: string, other: string) {
    complete.set(other, complete.get(path)!)
  },

  /** The name of a copied file's content; null when only reading it can tell. */
  readHash: (path: string): string | null => complete.get(path)?.hash ?? null,
  read: (path: string): Blob | undefined => complete.get(path)?.content,

  list: (directory: string): string[] =>
    [...complete.keys()].flatMap(path => (path.startsWith(`${directory}/`) ? path.slice(directory.length + 1) : [])),

  /** The file or the segments at this path. */
  delete: (path: string): Promise<void> => forget([path]),

  async deleteBelow(directory: string): Promise<void> {
    await forget([...arriving.keys(), ...complete.keys()].filter(path => path.startsWith(`${directory}/`)))
  },

  /** A page that goes can't wait for the folder: what deletes it is ready before. */
  prepareEnd: () =>
    orNothing(async () => {
      const root = await navigator.storage.getDirectory()
      const folder = await openFolder()
      return () => {
        void orNothing(() => root.removeEntry(FOLDER, { recursive: true }))
        // The folder stays while a file in it is still written to: then the others go one by one.
        for (const name of written) void orNothing(() => folder.removeEntry(name))
      }
    }),

  /** Of an earlier run. */
  async deleteAll(): Promise<void> {
    await orNothing(async () => (await navigator.storage.getDirectory()).removeEntry(FOLDER, { recursive: true }))
  },
}
