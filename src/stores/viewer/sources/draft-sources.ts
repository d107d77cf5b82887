/*
 * Joins the media elements in a draft's HTML with their files by address, and gives a viewer
 * source for each match.
 */
import { getAttachmentTypeByMimeType } from 'src/core/media/attachment-type'
import { getMediaElementsFromHtml } from '../../editor/draft-html'
import type { UrlToFileInput } from '../../editor/file-input'
import type { ViewerSource } from './viewer-source'

/** The files of a message being written, in the order of their tiles. A tile's address names its file. */
export function readDraftSources(html: string, files: UrlToFileInput): ViewerSource[] {
  // Keyed by address, so repeats fall together: tiles a, b, a give a, b, where a keeps its first
  // place but has the data of its last tile.
  const tiles = new Map(getMediaElementsFromHtml(html).mediaElements.map(tile => [tile.dataset.url!, tile.dataset]))
  return Array.from(tiles, ([url, { quorlCreated, audioHasThumb }]): ViewerSource[] => {
    const file = files.get(url)
    // An empty list vanishes in `flat`, so a tile without a file is left out.
    if (!file) return []
    const { name, size, mimeType, thumb, dicomMetadata } = file
    return [
      {
        ...{ id: url, name, size, type: mimeType, srcs: [url], thumbSrc: thumb?.url, createdAt: Date.now() },
        attachmentType: getAttachmentTypeByMimeType(mimeType),
        isAudioRecordedInQuorl: quorlCreated === 'true',
        audioHasThumb: audioHasThumb === 'true',
        ...(dicomMetadata && { dicomMetadata, draftFile: file.id }),
      },
    ]
  }).flat()
}
