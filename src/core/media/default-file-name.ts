/**
 * Finds the extension for a MIME type and makes up names for files that have none. A type that is
 * not in the table gives no extension, and the made-up name then ends without a dot.
 */
const EXTENSIONS: Readonly<Record<string, string>> = {
  'application/dicom': 'dcm',
  'application/dicom-zip': 'zip',
  'application/msword': 'doc',
  'application/pdf': 'pdf',
  'application/rtf': 'rtf',
  'application/zip': 'zip',
  'application/vnd.openxmlformats-officedocument.presentationml.presentation': 'pptx',
  'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet': 'xlsx',
  'application/vnd.openxmlformats-officedocument.wordprocessingml.document': 'docx',
  'audio/mp4': 'm4a',
  'audio/mpeg': 'mp3',
  'audio/ogg': 'ogg',
  'audio/wav': 'wav',
  'audio/webm': 'weba',
  'image/bmp': 'bmp',
  'image/gif': 'gif',
  'image/heic': 'heic',
  'image/jpeg': 'jpg',
  'image/png': 'png',
  'image/svg+xml': 'svg',
  'image/tiff': 'tif',
  'image/webp': 'webp',
  'text/csv': 'csv',
  'text/html': 'html',
  'text/plain': 'txt',
  'video/mp4': 'mp4',
  'video/quicktime': 'mov',
  'video/webm': 'webm',
}

/**
 * Parameters are cut off first: `audio/webm;codecs=opus` gives `weba`. Capitals count, so the type
 * has to come in lower case.
 */
export const getExtension = (mimeType: string): string | undefined => EXTENSIONS[mimeType.split(';')[0].trim()]

/** For files that come without one, such as recordings. */
export function makeDefaultFileName(mimeType: string): string {
  const extension = getExtension(mimeType)
  // The first four characters of a UUID are hex digits, so a PDF's name ends like `-3fa2.pdf`.
  return `quorl-file-${crypto.randomUUID().slice(0, 4)}${extension ? `.${extension}` : ''}`
}
