import { AttachmentType, GRID_SIZE_PX, GridSize, JPEG_MIME } from 'src/core/media/file-types'
import { Environment } from 'src/core/environment/environment'
import { KeyedQueue } from 'src/core/concurrency/keyed-queue'
import { within } from 'src/core/plugins/http'
import { fitSize } from 'src/core/media/fit-size'
import { getBlobFromUrl } from './addresses'
import { findBlob } from './blob-addresses'
import { createDrawing, toBlob } from './canvas'
import { drawer } from './media-worker'
import { createImageElementWithErrorHandling, THUMBNAIL_QUALITY } from './pictures'

const BOX = GRID_SIZE_PX[GridSize.Large]
export const THUMBNAIL = { box: BOX, quality: THUMBNAIL_QUALITY }
/** A video that neither loads nor fails must not hold up what waits for its thumbnail. */
const VIDEO_TIMEOUT_MS = 20_000

function drawThumbnail(
  source: HTMLImageElement | HTMLVideoElement,
  width: number,
  height: number,
  background?: string,
) {
  const size = fitSize(width, height, BOX, BOX)
  if (!size.width || !size.height) return null
  const drawing = createDrawing(size.width, size.height, background)
  drawing?.context.drawImage(source, 0, 0, size.width, size.height)
  return drawing && toBlob(drawing.canvas, JPEG_MIME, THUMBNAIL_QUALITY)
}

/** Null when the address holds no picture. */
export async function getImageThumbnail(url: string, background: string): Promise<Blob | null> {
  try {
    return await drawer.run('drawThumbnail', { ...THUMBNAIL, url, background })
  } catch {
    // Vector pictures, and browsers whose workers can't draw.
    const image = await createImageElementWithErrorHandling(url)
    return image && drawThumbnail(image, image.naturalWidth, image.naturalHeight, background)
  }
}

/** The frame from the middle of the video. */
export async function getVideoThumbnail(url: string): Promise<Blob | null> {
  const video = document.createElement('video')
  video.disablePictureInPicture = true
  video.muted = true
  video.playsInline = true
  video.preload = 'auto'
  if (!url.startsWith('blob:')) video.crossOrigin = 'anonymous'
  let timer: ReturnType<typeof setTimeout> | undefined
  try {
    await new Promise<void>((resolve, reject) => {
      const fail = () => reject(new Error('No video'))
      const check = () => {
        if (!video.seeking && video.readyState >= HTMLMediaElement.HAVE_CURRENT_DATA) resolve()
      }
      timer = setTimeout(fail, VIDEO_TIMEOUT_MS)
      video.onerror = video.onabort = fail
      video.onloadedmetadata = () => {
        video.pause()
        // Recordings of the browser don't know how long they are.
        video.currentTime = Number.isFinite(video.duration) ? Math.round(video.duration / 2) : 0
        video.onseeked = video.oncanplay = check
      }
      video.src = url
    })
    return await drawThumbnail(video, video.videoWidth, video.videoHeight)
  } catch {
    return null
  } finally {
    clearTimeout(timer)
    video.onerror = video.onabort = null
    video.removeAttribute('src')
    video.load() // lets go of the file
  }
}

type TagReader = typeof import('jsmediatags/dist/jsmediatags.min.js')['default']
let tagReader: TagReader | undefined

export async function initMediaTagReader(): Promise<void> {
  try {
    tagReader ??= (await import('jsmediatags/dist/jsmediatags.min.js')).default
  } catch (error) {
    console.error('The reader of media tags could not be loaded', error)
  }
}

/** The cover picture inside an audio file. */
export async function getAudioThumbnail(url: string): Promise<Blob | null> {
  await initMediaTagReader()
  const reader = tagReader
  const audio = reader && (findBlob(url) ?? (await getBlobFromUrl(url)))
  if (!audio) return null
  return new Promise(resolve => {
    reader.read(audio, {
      onSuccess({ tags: { picture } }) {
        if (!picture?.data.length) return resolve(null)
        // What the file says about its cover may be anything.
        const type = /^image\/[a-z]+$/.test(picture.format) ? picture.format : JPEG_MIME
        resolve(new Blob([new Uint8Array(picture.data)], { type }))
      },
      onError: () => resolve(null),
    })
  })
}

const drawOnWhite = (url: string) => getImageThumbnail(url, 'white')

/** Covers can be as large as posters, or no pictures at all. */
async function drawCover(url: string): Promise<Blob | null> {
  const cover = await getAudioThumbnail(url)
  if (!cover) return null
  const address = URL.createObjectURL(cover)
  try {
    return await drawOnWhite(address)
  } finally {
    URL.revokeObjectURL(address)
  }
}

/** Some readers of damaged files never answer. */
const TIMEOUT_MS = 30_000

/** The kinds with null are shown by their name or icon. */
const THUMBNAILS: Readonly<Record<AttachmentType, ((url: string) => Promise<Blob | null>) | null>> = {
  [AttachmentType.Image]: drawOnWhite,
  [AttachmentType.Svg]: drawOnWhite,
  [AttachmentType.Video]: getVideoThumbnail,
  [AttachmentType.Audio]: drawCover,
  [AttachmentType.PDF]: async url => (await import('./pdf-picture')).getPdfThumbnail(url),
  [AttachmentType.Zip]: null,
  [AttachmentType.MedicalImage]: null, // a series brings its picture along
  [AttachmentType.Presentation]: null,
  [AttachmentType.Spreadsheet]: null,
  [AttachmentType.Text]: async url => (await import('./text-picture')).getTextThumbnail(url),
  [AttachmentType.Known]: null,
  [AttachmentType.Unknown]: null,
}

/** Each film and document needs a decoder of its own, of which there are few. */
const SIDE_BY_SIDE = Environment.isMobileOs ? 2 : 4
const queue = new KeyedQueue()
let count = 0

/** Null for what has no picture, or when the part that draws it can't be fetched. */
export async function getThumbnail(type: AttachmentType, url: string): Promise<Blob | null> {
  const draw = () => within(TIMEOUT_MS, async () => THUMBNAILS[type]?.(url))
  try {
    return (await queue.run(String(count++ % SIDE_BY_SIDE), draw)) ?? null
  } catch (error) {
    console.error('A thumbnail could not be drawn', error)
    return null
  }
}
