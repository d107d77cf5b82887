/** The kind of a file. The values are stored and exchanged with peers. */
export enum AttachmentType {
  Image = 'Image',
  Svg = 'Svg',
  Audio = 'Audio',
  Video = 'Video',
  PDF = 'PDF',
  Zip = 'Zip',
  MedicalImage = 'MedicalImage',
  Presentation = 'Presentation',
  Spreadsheet = 'Spreadsheet',
  Text = 'Text',
  /** A recognised document without a viewer of its own. */
  Known = 'Known',
  Unknown = 'Unknown',
}

/** What a camera or microphone gives. */
export type CapturedType = AttachmentType.Image | AttachmentType.Video | AttachmentType.Audio

export const ATTACHMENT_TYPE_ICONS = {
  [AttachmentType.Image]: 'imageTiny',
  [AttachmentType.Svg]: 'imageTiny',
  [AttachmentType.Audio]: 'audio',
  [AttachmentType.Video]: 'videoCamera',
  [AttachmentType.PDF]: 'pdf',
  [AttachmentType.Zip]: 'zip',
  [AttachmentType.MedicalImage]: 'xRay',
  [AttachmentType.Presentation]: 'presentation',
  [AttachmentType.Spreadsheet]: 'table',
  [AttachmentType.Text]: 'paragraphSymbol',
  [AttachmentType.Known]: 'file',
  [AttachmentType.Unknown]: 'file',
} as const satisfies Record<AttachmentType, string>

export const PDF_MIME = 'application/pdf'
export const DICOM_MIME = 'application/dicom'
/** The archive of one DICOM series. */
export const DICOM_ZIP_MIME = 'application/dicom-zip'
/** What old office documents are sniffed as; their declared type says more. */
export const CFB_MIME = 'application/x-cfb'
export const GIF_MIME = 'image/gif'
export const JPEG_MIME = 'image/jpeg'
export const SVG_MIME = 'image/svg+xml'

type Begun = AttachmentType.Image | AttachmentType.Audio | AttachmentType.Video

/** These are known by how their MIME type begins; of drawings, also with what may follow it. */
export const MIME_BEGINNINGS: Readonly<Record<Begun | AttachmentType.Svg, string>> = {
  [AttachmentType.Svg]: 'image/svg', // before all other images
  [AttachmentType.Image]: 'image',
  [AttachmentType.Audio]: 'audio',
  [AttachmentType.Video]: 'video',
}

type Listed = Exclude<AttachmentType, Begun | AttachmentType.Unknown>

const MIME_TYPES: Readonly<Record<Listed, readonly [string, ...string[]]>> = {
  [AttachmentType.PDF]: [PDF_MIME],
  [AttachmentType.Svg]: [SVG_MIME],
  [AttachmentType.Zip]: [
    'application/x-bzip',
    'application/x-bzip2',
    'application/gzip',
    'application/zip',
    'application/x-7z-compressed',
    'application/vnd.rar',
    'application/x-zip-compressed',
  ],
  [AttachmentType.MedicalImage]: [DICOM_MIME, DICOM_ZIP_MIME],
  [AttachmentType.Presentation]: [
    'application/vnd.ms-powerpoint',
    'application/vnd.ms-powerpoint.presentation.macroenabled.12',
    'application/vnd.openxmlformats-officedocument.presentationml.presentation',
    'application/vnd.openxmlformats-officedocument.presentationml.slideshow',
    'application/vnd.ms-powerpoint.slideshow.macroenabled.12',
    'application/vnd.ms-powerpoint.addin.macroenabled.12',
    'application/vnd.openxmlformats-officedocument.presentationml.template',
    'application/vnd.ms-powerpoint.template.macroenabled.12',
    'application/vnd.oasis.opendocument.presentation',
    'application/vnd.oasis.opendocument.presentation-template',
    'application/vnd.ms-xpsdocument',
  ],
  [AttachmentType.Spreadsheet]: [
    'application/vnd.ms-excel',
    'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet',
    'application/vnd.openxmlformats-officedocument.spreadsheetml.template',
    'application/vnd.ms-excel.sheet.macroenabled.12',
    'text/csv',
    'application/vnd.oasis.opendocument.spreadsheet',
  ],
  [AttachmentType.Text]: [
    'text/plain',
    'application/msword',
    'application/vnd.openxmlformats-officedocument.wordprocessingml.document',
    'application/vnd.openxmlformats-officedocument.wordprocessingml.template',
    'application/vnd.ms-word.document.macroenabled.12',
    'application/rtf',
    'text/html',
    'application/xml',
    'application/rss+xml',
    'application/vnd.oasis.opendocument.text',
    'application/vnd.oasis.opendocument.text-template',
    'application/epub+zip',
    'application/json',
    'text/markdown',
    'application/x-yaml',
    'text/css',
    'application/javascript',
    'text/javascript',
    'application/typescript',
    'text/typescript',
    'text/x-python',
    'text/x-java',
    'text/x-c',
    'text/x-c++',
    'text/x-shellscript',
    'application/x-bat',
    'text/x-sql',
  ],
  [AttachmentType.Known]: [
    'application/vnd.oasis.opendocument.graphics',
    'application/vnd.oasis.opendocument.graphics-template',
    'application/vnd.oasis.opendocument.graphics-flat-xml',
    'application/vnd.oasis.opendocument.database',
    'application/vnd.oasis.opendocument.formula',
    'application/mathml+xml',
  ],
}

/** Exact MIME type → kind. */
export const MIME_ATTACHMENT_TYPES: ReadonlyMap<string, AttachmentType> = new Map(
  Object.entries(MIME_TYPES).flatMap(([kind, types]) => types.map(type => [type, kind as AttachmentType] as const)),
)

/** Where the preview of a stored file is found. */
export enum ThumbKind {
  None = 0,
  /** A file of its own beside the file. */
  Thumb = 1,
  /** The file is its own preview. */
  Original = 2,
  /** As `Thumb`, but still to come: what lies beside the file by then may be the preview of somebody else. */
  Awaited = 3,
}

export enum GridLayout {
  Square = 'Square',
  Landscape = 'Landscape',
  Portrait = 'Portrait',
}

export enum GridSize {
  Small = 'Small',
  Medium = 'Medium',
  Large = 'Large',
}

export const GRID_SIZE_PX: Readonly<Record<GridSize, number>> = {
  [GridSize.Large]: 300,
  [GridSize.Medium]: 150,
  [GridSize.Small]: 100,
}

export const FILE_CHUNK_SIZE = 100 * 1024 * 1024
/** Names the thumbnail next to its file. */
export const THUMB_SUFFIX = '-thumb'
/** One pixel that nobody sees, where an element must have a picture. */
export const SMALL_BASE64 = 'data:image/gif;base64,R0lGODlhAQABAIAAAAAAAP///yH5BAEAAAAALAAAAAABAAEAAAIBRAA7'
