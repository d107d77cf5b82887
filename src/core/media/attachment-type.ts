import { AttachmentType, MIME_ATTACHMENT_TYPES } from './file-types'

const PREFIXES: [string, AttachmentType][] = [
  ['image/svg', AttachmentType.Svg],
  ['image', AttachmentType.Image],
  ['audio', AttachmentType.Audio],
  ['video', AttachmentType.Video],
]

export function getAttachmentTypeByMimeType(mimeType: string): AttachmentType {
  return (
    MIME_ATTACHMENT_TYPES.get(mimeType) ??
    PREFIXES.find(([prefix]) => mimeType.startsWith(prefix))?.[1] ??
    AttachmentType.Unknown
  )
}
