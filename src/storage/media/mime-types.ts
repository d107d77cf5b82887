import { CFB_MIME, DICOM_MIME, SVG_MIME } from 'src/core/media/file-types'
import { BARE_START, findBareSyntax } from 'src/core/viewer/bare-dicom'

const SNIFF_TIMEOUT_MS = 10_000
/** Read in one go: the many small reads of a search cost more. */
const SMALL = 256 * 1024

/** Sounds lie in the same containers as films. */
const isContainerOf = (declared: string, found: string) =>
  found === CFB_MIME || (declared.startsWith('audio/') && found.startsWith('video/'))

/** The type that the content shows; the declared one where the content says nothing or no more than a container. */
export async function getMimeTypeFromBlob(blob: Blob): Promise<string> {
  if (blob.type === SVG_MIME) return blob.type
  const stop = new AbortController()
  let timer: ReturnType<typeof setTimeout> | undefined
  const timeout = new Promise<undefined>(resolve => {
    timer = setTimeout(() => {
      resolve(undefined)
      stop.abort()
    }, SNIFF_TIMEOUT_MS)
  })
  const sniff = async () => {
    const { FileTypeParser } = await import('file-type/core')
    const parser = new FileTypeParser({ signal: stop.signal })
    // What another page's file gives is none of this page's bytes.
    const own = blob instanceof Blob ? blob : new Blob([blob])
    return own.size > SMALL ? parser.fromBlob(own) : parser.fromBuffer(await own.arrayBuffer())
  }
  try {
    const sniffed = await Promise.race([sniff(), timeout])
    return sniffed && !isContainerOf(blob.type, sniffed.mime) ? sniffed.mime : blob.type
  } catch (error) {
    console.error('The type of a file was not recognised', error)
    return blob.type
  } finally {
    clearTimeout(timer)
  }
}

/** Reads only the start of the stream, and ends it. */
export async function getMimeTypeFromReadableStream(stream: ReadableStream<Uint8Array>): Promise<string> {
  let start = new Uint8Array()
  const watcher = new TransformStream<Uint8Array, Uint8Array>({
    transform(piece, controller) {
      if (start.length < BARE_START) start = Uint8Array.from([...start, ...piece.subarray(0, BARE_START)])
      controller.enqueue(piece)
    },
  })
  try {
    const { fileTypeFromStream } = await import('file-type/core')
    const type = await fileTypeFromStream(stream.pipeThrough(watcher))
    return type?.mime ?? (findBareSyntax(start) ? DICOM_MIME : '')
  } catch (error) {
    console.error('The type of a stream was not recognised', error)
    return ''
  }
}
