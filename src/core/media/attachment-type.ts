import { AttachmentType, MIME_ATTACHMENT_TYPES } from './file-types'

const PREFIXES: [string, AttachmentType][] = [
  ['image/svg', AttachmentType.Svg],
  ['image', AttachmentType.Image],
  ['audio', AttachmentType.Audio],
  ['video', AttachmentType.Video],
]

/** Of a type as a browser reads it, which heeds neither capitals nor blanks around it. */
export function getAttachmentTypeByMimeType(mimeType: string): AttachmentType {
  const type = mimeType.trim().toLowerCase()
  return (
    MIME_ATTACHMENT_TYPES.get(type) ??
    PREFIXES.find(([prefix]) => type.startsWith(prefix))?.[1] ??
    AttachmentType.Unknown
  )
}
