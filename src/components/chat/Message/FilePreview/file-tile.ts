import type { IconName } from 'src/components/UI/Icon/Icon'
import { AttachmentType, GridLayout, GridSize, ThumbKind } from 'src/core/media/file-types'
import { writeStoredTime } from 'src/core/time/stored-day'
import type { FileRecord } from 'src/storage/records'
import type { MessageFileViewModel } from 'src/stores/chat/message-file-view-model'
import { getGridResolution } from 'src/stores/communication/grid-resolution'
import { countSegments } from 'src/stores/transfer/peer-messages'

type Size = { width: number; height: number }

/** A glyph stands for what has no picture of its own, or none yet. */
type TilePicture = { src: string } | { icon: IconName }

type Facts = Pick<FileRecord, 'thumb' | 'attachmentType' | 'info'>

export function getPicture(
  { thumb, attachmentType, info }: Facts,
  src: string | null,
  isIos: boolean,
): TilePicture | null {
  if (thumb === ThumbKind.None) return null
  const getIcon = (): IconName | null => {
    if (attachmentType === AttachmentType.Audio && !info?.audioHasThumb) {
      return info?.isAudioRecordedInQuorl ? 'recordAudio' : 'audio'
    }
    return attachmentType === AttachmentType.Video && isIos ? 'videoCamera' : null
  }
  const icon = getIcon()
  return src && !icon ? { src } : { icon: icon ?? 'imageTiny' }
}

export const getTileSize = (attachmentType: AttachmentType, src: string | null, chosen: Size): Size =>
  attachmentType === AttachmentType.Audio && !src ? getGridResolution(GridSize.Medium, GridLayout.Landscape) : chosen

type Transfer = Pick<MessageFileViewModel, 'oReceiving' | 'oSentSegments' | 'oExistSegments'>

/** In per cent; null where nothing is on its way, or only one segment. */
export function getProgress(size: number, { oReceiving, oSentSegments, oExistSegments }: Transfer): number | null {
  const count = countSegments(size)
  if ((!oReceiving && oSentSegments === null) || count === 1) return null
  return ((oSentSegments || oExistSegments) / count) * 100
}

/** What a screen reader says of a file: a series that has a name is known by it, not by its archive's. */
export function nameFile({ name, dicomMetadata }: Pick<FileRecord, 'name' | 'dicomMetadata'>): string {
  if (!dicomMetadata?.seriesDescription) return name
  const { modality, seriesDescription, seriesDate } = dicomMetadata
  const time = seriesDate === undefined ? '' : writeStoredTime(seriesDate, true)
  return [modality, seriesDescription, time].filter(Boolean).join(' ')
}
