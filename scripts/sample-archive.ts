/*
 * Answers HTTP requests for made-up studies: searches, lists of series and images, small pictures
 * and the image files themselves. Each request is logged, offered to the caller's intercept and
 * checked for the login; then the parts of its path decide who answers. Series and images carry no
 * ids of their own. These follow from the study's id and the places in its lists, so the lists,
 * the drawn files and the lookup of an image have to count alike.
 */
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { DICOM_TAGS } from '../src/imaging/files/dicom-tags.ts'
import { writeDicom } from '../src/imaging/files/test-dicom.ts'

/**
 * An attribute in DICOM's JSON form. One that write makes for a missing value has no Value at all.
 */
type Attribute = { vr: string; Value?: unknown[] }
type Dataset = Record<string, Attribute>

export type SampleSeries = {
  modality: string
  /** How many there are, or the files themselves. */
  images: number | readonly Uint8Array[]
  /**
   * For each image, 1 if left out. Where files are given, the list of images still reports this
   * number, whatever the files hold.
   */
  frames?: number
  description?: string
}
export type SampleStudy = {
  /**
   * The other ids extend it: in study 1.2 the first series is 1.2.0 and the first image of that
   * 1.2.0.1. Series count from 0, images from 1.
   */
  uid: string
  patientName: string
  patientId: string
  /** "20240131". */
  date: string
  time?: string
  description?: string
  referringPhysician?: string
  series: SampleSeries[]
}

export type ArchiveOptions = {
  /**
   * Read anew for each request, and the running archive hands out these same options: a study
   * added later is found by the next search.
   */
  studies: SampleStudy[]
  /**
   * If left out, nobody has to sign in.
   */
  login?: { username: string; password: string }
  /** Says with each page how many studies are left. */
  hasTotal?: boolean
  /** Answers in its place; false leaves the request to the archive. */
  intercept?: (request: IncomingMessage, response: ServerResponse) => boolean | Promise<boolean>
}

const IMAGE_SIZE = 64
/**
 * The class of every drawn image. The list of images names it for given files, too.
 */
const SECONDARY_CAPTURE = '1.2.840.10008.5.1.4.1.1.7'
/** What it draws of each image when a small picture is wanted: one grey point. */
const PICTURE = Buffer.from(
  'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAAAAAA6fptVAAAACklEQVR42mPYAQAAugC5MxaYiAAAAABJRU5ErkJggg==',
  'base64',
)
const JSON_TYPE = { 'Content-Type': 'application/dicom+json' }

/** The part of a list that is asked for. */
function cut<T>(list: readonly T[], parameters: URLSearchParams): T[] {
  // Of five entries, offset 4 and limit 2 give the last one. An offset past the end gives an empty
  // page, and without a limit the rest of the list follows.
  const offset = Number(parameters.get('offset') ?? 0)
  return list.slice(offset, offset + Number(parameters.get('limit') ?? list.length))
}

const countImages = ({ images }: Pick<SampleSeries, 'images'>) => (typeof images === 'number' ? images : images.length)

/** A light square on a dark ground. */
function drawImage(study: SampleStudy, series: number, image: number): Uint8Array<ArrayBuffer> {
  const { modality, frames = 1 } = study.series[series]
  // One byte per pixel, with the frames one behind the other.
  const pixels = new Uint8Array(IMAGE_SIZE ** 2 * frames)
  // Columns and rows 16 to 47 are light, the middle half of 64. Another IMAGE_SIZE would need
  // other bounds to keep the square centred.
  const isInside = (value: number) => value > 15 && value < 48
  // The row is taken modulo the size as well, because i runs on through all frames: pixel 4096
  // would be row 64 and is row 0 of the second frame.
  for (let i = 0; i < pixels.length; i++)
    pixels[i] = isInside(i % IMAGE_SIZE) && isInside(Math.floor(i / IMAGE_SIZE) % IMAGE_SIZE) ? 200 : 20
  // The tags given as numbers tell a reader how to take the bytes: one sample per pixel, the rows
  // and columns, 8 bits of which 8 are used, and 7 as the highest bit. They have to change
  // together with the array above.
  return writeDicom({
    [DICOM_TAGS.SPECIFIC_CHARACTER_SET]: ['CS', 'ISO_IR 192'],
    [DICOM_TAGS.STUDY_DATE]: ['DA', study.date],
    [DICOM_TAGS.STUDY_TIME]: ['TM', study.time ?? ''],
    [DICOM_TAGS.REFERRING_PHYSICIAN_NAME]: ['PN', study.referringPhysician ?? ''],
    [DICOM_TAGS.STUDY_DESCRIPTION]: ['LO', study.description ?? ''],
    [DICOM_TAGS.SOP_CLASS_ID]: ['UI', SECONDARY_CAPTURE],
    [DICOM_TAGS.SOP_INSTANCE_ID]: ['UI', `${study.uid}.${series}.${image}`],
    [DICOM_TAGS.MODALITY]: ['CS', modality],
    [DICOM_TAGS.PATIENT_NAME]: ['PN', study.patientName],
    [DICOM_TAGS.PATIENT_ID]: ['LO', study.patientId],
    [DICOM_TAGS.STUDY_ID]: ['UI', study.uid],
    [DICOM_TAGS.SERIES_ID]: ['UI', `${study.uid}.${series}`],
    [DICOM_TAGS.INSTANCE_NUMBER]: ['IS', String(image)],
    [DICOM_TAGS.PHOTOMETRIC_INTERPRETATION]: ['CS', 'MONOCHROME2'],
    [DICOM_TAGS.NUMBER_OF_FRAMES]: ['IS', String(frames)],
    x00280002: ['US', [1]],
    x00280010: ['US', [IMAGE_SIZE]],
    x00280011: ['US', [IMAGE_SIZE]],
    x00280100: ['US', [8]],
    x00280101: ['US', [8]],
    x00280102: ['US', [7]],
    [DICOM_TAGS.PIXEL_REPRESENTATION]: ['US', [0]],
    [DICOM_TAGS.PIXEL_DATA_SEQUENCE]: ['OB', pixels],
  })
}

/** Every image of a study, for an archive that takes files. */
export const drawImages = (study: SampleStudy) =>
  study.series.flatMap((entry, series) =>
    Array.from({ length: countImages(entry) }, (_, index) => drawImage(study, series, index + 1)),
  )

/**
 * An empty text counts as missing, a 0 does not. Names need an object around them: Doe^Jane
 * becomes { Alphabetic: "Doe^Jane" }.
 */
const write = (vr: string, value?: string | number): Attribute =>
  value === undefined || value === '' ? { vr } : { vr, Value: [vr === 'PN' ? { Alphabetic: value } : value] }

const describeStudy = (study: SampleStudy): Dataset => ({
  '00080020': write('DA', study.date),
  '00080030': write('TM', study.time),
  '00080061': { vr: 'CS', Value: [...new Set(study.series.map(({ modality }) => modality))] },
  '00080090': write('PN', study.referringPhysician),
  '00081030': write('LO', study.description),
  '00100010': write('PN', study.patientName),
  '00100020': write('LO', study.patientId),
  '0020000D': write('UI', study.uid),
})

/** "Doe*^*" as a pattern; every other letter stands for itself. */
const toPattern = (text: string) =>
  new RegExp(
    `^${text
      .replace(/[\\^$.|+()[\]{}]/g, '\\$&')
      .replaceAll('*', '.*')
      .replaceAll('?', '.')}$`,
    'i',
  )

function isInRange(date: string, range: string) {
  // Dates of eight digits sort as text just as they do in time. "20240131" means that one day,
  // "20240101-" leaves the end open, and "-20240131" the start, as every date comes after an empty
  // text.
  const [from, to = from] = range.split('-')
  return date >= from && (!to || date <= to)
}

/**
 * The search parameters that narrow a result. A study has to pass all that are given; names
 * without an entry here, such as limit and offset, exclude nothing.
 */
const MATCHES: Record<string, (study: SampleStudy, value: string) => boolean> = {
  PatientName: ({ patientName }, value) => toPattern(value).test(patientName),
  PatientID: ({ patientId }, value) => toPattern(value).test(patientId),
  StudyDate: ({ date }, value) => isInRange(date, value),
  StudyInstanceUID: ({ uid }, value) => uid === value,
  ModalitiesInStudy: ({ series }, value) => series.some(({ modality }) => modality === value),
}

/** How an image may be asked for; a list of several ways is refused, too. */
const IMAGE_TYPES =
  /^(\*\/\*|multipart\/related|multipart\/related; ?type="?application\/dicom"?(; ?transfer-syntax=[\w.*]+)?)$/

/**
 * A small archive with a DICOMweb service, on a free port of this computer. It answers as Orthanc does, but decodes what it
 * is asked, and knows all letters.
 */
export async function startSampleArchive(options: ArchiveOptions) {
  // Filled before intercept and login have their say, so refused requests are in it, too. Only
  // OPTIONS requests are left out.
  const requests: { path: string; authorization?: string }[] = []
  // Works only once the server listens, as the system picks the port.
  const getOrigin = () => `http://127.0.0.1:${(server.address() as AddressInfo).port}`

  const search = (parameters: URLSearchParams, response: ServerResponse) => {
    const found = options.studies.filter(study =>
      [...parameters].every(([name, value]) => MATCHES[name]?.(study, value) ?? true),
    )
    const page = cut(found, parameters)
    // With 5 found, offset 2 and a page of 2, there is 1 left. An offset past the end makes this
    // negative, hence the test for more than 0.
    const left = found.length - Number(parameters.get('offset') ?? 0) - page.length
    if (options.hasTotal && left > 0)
      response.setHeader('Warning', `299 archive "There are ${left} additional results that can be requested"`)
    response.writeHead(200, JSON_TYPE).end(JSON.stringify(page.map(describeStudy)))
  }

  // Lists the series of a study or, given a series, its images. An unknown study or series gives
  // an empty list, not an error.
  const list = (study: SampleStudy | undefined, seriesUid: string | undefined, parameters: URLSearchParams) => {
    if (!study) return []
    const series = study.series.map(({ modality, description }, index) => ({
      '00080060': write('CS', modality),
      '0008103E': write('LO', description),
      '0020000E': write('UI', `${study.uid}.${index}`),
      '00200011': write('IS', index + 1),
      '00201209': write('IS', countImages(study.series[index])),
    }))
    if (!seriesUid) return cut(series, parameters)
    const url = `${getOrigin()}/dicom-web/studies/${study.uid}/series/${seriesUid}/instances`
    const chosen = study.series.find((_, index) => seriesUid === `${study.uid}.${index}`)
    const instances = Array.from({ length: chosen ? countImages(chosen) : 0 }, (_, image) => ({
      '00080016': write('UI', SECONDARY_CAPTURE),
      '00080018': write('UI', `${seriesUid}.${image + 1}`),
      '00081190': write('UR', `${url}/${seriesUid}.${image + 1}`),
      '00200013': write('IS', image + 1),
      '00280008': write('IS', chosen!.frames ?? 1),
    }))
    return cut(instances, parameters)
  }

  const sendImage = (study: SampleStudy, uid: string, response: ServerResponse) => {
    const [series, image] = uid.split('.').slice(-2).map(Number)
    const head = '--part\r\nContent-Type: application/dicom\r\n\r\n'
    // An unknown series counts as one without images and so ends in the 404 below.
    const { images } = study.series[series] ?? { images: 0 }
    // Negated so that an id whose end is no number is refused as well: every comparison with NaN
    // is false.
    if (!(image <= countImages({ images }))) return response.writeHead(404).end()
    const file = typeof images === 'number' ? drawImage(study, series, image) : images[image - 1]
    // The boundary named in the header has to be the one written around the file.
    const body = Buffer.concat([Buffer.from(head), file, Buffer.from('\r\n--part--\r\n')])
    response.writeHead(200, { 'Content-Type': 'multipart/related; type="application/dicom"; boundary=part' }).end(body)
  }

  const answer = async (request: IncomingMessage, response: ServerResponse) => {
    // Set before anything is answered, so that pages of other origins can read refusals, too.
    response.setHeader('Access-Control-Allow-Origin', '*')
    response.setHeader('Access-Control-Allow-Headers', 'Authorization')
    response.setHeader('Access-Control-Expose-Headers', 'Warning')
    // Browsers ask this way before they send a login, and without one; behind the check below they
    // would never get through.
    if (request.method === 'OPTIONS') return response.writeHead(204).end()
    const { authorization } = request.headers
    requests.push({ path: request.url!, authorization })
    if (await options.intercept?.(request, response)) return
    const { login } = options
    if (login && authorization !== `Basic ${Buffer.from(`${login.username}:${login.password}`).toString('base64')}`)
      return response.writeHead(401).end()

    const { pathname, searchParams } = new URL(request.url!, getOrigin())
    const [, , part, studyUid, , seriesUid, , imageUid] = pathname.split('/')
    const study = options.studies.find(({ uid }) => uid === studyUid)
    if (part !== 'studies' || (imageUid && !study)) return response.writeHead(404).end()
    if (!studyUid) return search(searchParams, response)
    // Has to come before the check of the accepted types, which knows no pictures.
    if (pathname.endsWith('/rendered')) return response.writeHead(200, { 'Content-Type': 'image/png' }).end(PICTURE)
    if (imageUid && !IMAGE_TYPES.test(request.headers.accept ?? '*/*')) return response.writeHead(400).end()
    if (imageUid) return sendImage(study!, imageUid, response)
    response.writeHead(200, JSON_TYPE).end(JSON.stringify(list(study, seriesUid, searchParams)))
  }

  const server = createServer((request, response) => void answer(request, response))
  await new Promise<void>(done => server.listen(0, '127.0.0.1', done))
  return {
    url: `${getOrigin()}/dicom-web`,
    requests,
    options,
    async close() {
      // Connections that browsers keep open would hold up the close below.
      server.closeAllConnections()
      await new Promise(done => server.close(done))
    },
  }
}
