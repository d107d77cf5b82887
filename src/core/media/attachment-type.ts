import { AttachmentType, MIME_ATTACHMENT_TYPES, MIME_BEGINNINGS } from './file-types'

const BEGINNINGS = Object.entries(MIME_BEGINNINGS) as [AttachmentType, string][]

/** Of a type as a browser reads it, which heeds neither capitals nor blanks around it. */
export function getAttachmentTypeByMimeType(mimeType: string): AttachmentType {
  const type = mimeType.trim().toLowerCase()
  return (
    MIME_ATTACHMENT_TYPES.get(type) ??
    BEGINNINGS.find(([, beginning]) => type.startsWith(beginning))?.[0] ??
    AttachmentType.Unknown
  )
}
