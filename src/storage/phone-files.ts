/*
 * Stores, reads and joins files through Capacitor's file system and the chunk client. Whole files,
 * copies and joined segments go through `build`: it makes an empty draft, lets a callback fill it
 * and report the number of bytes, compares that with the size on disk and only then renames the
 * draft. Segments have a shorter way with a draft beside their target, and `writeChunk` appends to
 * the target itself. The plugin takes paths relative to `directory`, the chunk client takes
 * decoded native ones.
 */
import { Capacitor } from '@capacitor/core'
import { Encoding, Filesystem } from '@capacitor/filesystem'
import { getBase64FromBlob } from 'src/core/bytes/data-url'
import { FILE_CHUNK_SIZE } from 'src/core/media/file-types'
import { FileChunkClient } from 'src/core/plugins/file-chunk-client'
import { directory } from './app-directory'
import { getBase64FromArrayBufferFile, sliceBlobToChunks } from './media/bytes'
import type { PlatformFiles } from './platform-files'
import { segmentsInFolders } from './segments'

/** So many segments are joined in memory at a time. */
const SEGMENT_BATCH = 50

/**
 * For steps that may fail without harm, such as deleting what isn't there or making a folder that
 * exists.
 */
const ignore = () => undefined

export async function getFileUri(path: string) {
  return (await Filesystem.getUri({ path, directory })).uri
}

async function getNativePath(path: string) {
  // The chunk client encodes paths itself.
  return decodeURIComponent((await getFileUri(path)).replace(/^file:\/\//, ''))
}

async function getUrl(path: string) {
  // Fails when there is no file, which is how `getUrl` and `read` report a missing one before an
  // address is handed out.
  await Filesystem.stat({ path, directory })
  return Capacitor.convertFileSrc(await getFileUri(path))
}

async function read(path: string) {
  const response = await fetch(await getUrl(path))
  // `fetch` resolves for an error status as well; without this check the body of the error would
  // pass for the file.
  if (!response.ok) throw new Error(`File can't be read: ${response.status}`)
  return response.blob()
}

function writeText(path: string, text: string) {
  return Filesystem.writeFile({ path, directory, data: text, encoding: Encoding.UTF8, recursive: true })
}

/** An app that ends in the middle leaves no short segment that would count. */
async function writeSegment(path: string, bytes: ArrayBuffer) {
  // The draft lies beside its target, so its folder exists for the rename as soon as the draft is
  // written.
  const draft = `${path}.part`
  await Filesystem.writeFile({
    path: draft,
    directory,
    data: await getBase64FromArrayBufferFile(bytes),
    recursive: true,
  })
  await Filesystem.rename({ from: draft, to: path, directory, toDirectory: directory })
}

async function appendSlices(path: string, blob: Blob) {
  // Slices bear no type: the native side cuts a data URL at its first comma, and "codecs=vp8,opus" would hold one.
  for (const slice of sliceBlobToChunks(blob)) {
    await Filesystem.appendFile({ path, directory, data: await getBase64FromBlob(slice) })
  }
  // The size that `build` expects to find on disk.
  return blob.size
}

/**
 * The file-system plugin and the local chunk server of the phone apps. Files are built under a draft name in `tempPath`
 * and take their place only when complete: a half-written one would count as received.
 */
export function phoneFiles(tempPath: string): PlatformFiles {
  async function build(path: string, fill: (draft: string) => Promise<number>) {
    const draft = `${tempPath}/${crypto.randomUUID()}`
    try {
      await writeText(draft, '')
      const size = await fill(draft)
      // Compared before the old file is touched: if an append stored too little, the target keeps
      // its former content and the draft is removed below.
      if ((await Filesystem.stat({ path: draft, directory })).size !== size) throw new Error('File was not stored')
      const parent = path.slice(0, path.lastIndexOf('/'))
      await Filesystem.mkdir({ path: parent, directory, recursive: true }).catch(ignore)
      await Filesystem.deleteFile({ path, directory }).catch(ignore)
      await Filesystem.rename({ from: draft, to: path, directory, toDirectory: directory })
    } catch (error) {
      await Filesystem.deleteFile({ path: draft, directory }).catch(ignore)
      throw error
    }
  }

  function join(paths: string[], target: string, type: string) {
    return build(target, async draft => {
      const nativePath = await getNativePath(draft)
      let size = 0
      // 120 segments are appended as batches of 50, 50 and 20. Promise.all keeps the order of the
      // paths, and each append is awaited before the next begins, so the bytes stay in sequence.
      for (let start = 0; start < paths.length; start += SEGMENT_BATCH) {
        const batch = new Blob(await Promise.all(paths.slice(start, start + SEGMENT_BATCH).map(read)), { type })
        await FileChunkClient.appendChunk(nativePath, batch)
        size += batch.size
      }
      return size
    })
  }

  return {
    getUrl,
    read,

    write: (path, blob) => build(path, draft => appendSlices(draft, blob)),

    async writeText(path, text) {
      await writeText(path, text)
    },

    async writeChunk(path, blob, isFirst) {
      // The first chunk clears what an earlier attempt left, as the later ones only append. An
      // empty first chunk still leaves an empty file.
      if (isFirst) {
        await Filesystem.deleteFile({ path, directory }).catch(ignore)
        await writeText(path, '')
      }
      if (blob.size) await FileChunkClient.appendChunk(await getNativePath(path), blob)
    },

    delete: path => Filesystem.deleteFile({ path, directory }),

    segments: segmentsInFolders({ write: writeSegment, join }),

    copy(from, to) {
      return build(to, async draft => {
        const [source, target] = await Promise.all([getNativePath(from), getNativePath(draft)])
        const { size } = await Filesystem.stat({ path: from, directory })
        for (let offset = 0; offset < size; ) {
          const chunk = await FileChunkClient.readChunk(source, offset, Math.min(size - offset, FILE_CHUNK_SIZE))
          // An empty answer would leave the offset where it is and the loop without an end.
          if (!chunk?.size) throw new Error('No blob!')
          await FileChunkClient.appendChunk(target, chunk)
          // Goes on by what was really read, so a chunk shorter than asked for leaves no gap.
          offset += chunk.size
        }
        return size
      })
    },
  }
}
