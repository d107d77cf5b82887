import type { DicomMetadata } from 'src/storage/records'

/** A file in the composer; its content lies among the editor's files under `id`. */
export type FileInput = {
  id: string
  name: string
  size: number
  mimeType: string
  /** Content hash. */
  hash: string
  thumb: { url: string; blob: Blob } | null
  /** Its tile shows more than the name: the thumbnail, or what serves as one. */
  hasPicture?: boolean
  /** Sound that was recorded in the app. */
  isRecording?: boolean
  dicomMetadata?: DicomMetadata
  /** Where other programs of this device find it, now or when the message is sent. */
  expectedFilePath?: string
}

/** The composer's files by the address that its tiles show, or by the id of a DICOM series. */
export type UrlToFileInput = ReadonlyMap<string, FileInput>
