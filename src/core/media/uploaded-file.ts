export enum UploadMimeType {
  ApplicationPdf = 'application/pdf',
  ImageJpeg = 'image/jpeg',
  ImagePng = 'image/png',
  ImageWebP = 'image/webp',
  VideoMp4 = 'video/mp4',
  VideoWebM = 'video/webm',
  VideoOgg = 'video/ogg',
  VideoAvi = 'video/avi',
  VideoMkv = 'video/x-matroska',
  Unknown = 'unknown',
}

/** Pictures that are compressed on upload and shown as pictures. */
export const COMPRESSIBLE_IMAGE_TYPES: readonly string[] = [
  UploadMimeType.ImageJpeg,
  UploadMimeType.ImagePng,
  UploadMimeType.ImageWebP,
]

export type PreviewImage = {
  id: string
  /** Empty where nothing of the page can be shown. */
  src: string
  width: number
  height: number
  /** Part of the page can't be shown. */
  isIncomplete?: boolean
}

/** A document in a form. */
export type UploadedFile = {
  id: string
  name: string
  /** Bytes. */
  size: number
  type: UploadMimeType
  /** The content as a data URL; empty when it could not be read. */
  base64: string
  /** One for each page. */
  previewImages: PreviewImage[]
}
