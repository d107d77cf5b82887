import { AttachmentType, GridLayout, GridSize, SMALL_BASE64 } from 'src/core/media/file-types'
import { getGridResolution } from '../../communication/grid-resolution'
import type { DicomMetadata } from 'src/storage/records'
import { formatDuration } from 'src/core/language/formatters'
import { createElementMaker } from './make-element'
import { getFactsFontSize, listSeriesFacts, SERIES_FACTS } from './series-facts'
import { FILE_BUTTON, FILE_TILE, NOT_EDITABLE } from './tile-classes'

export type FileTileData = {
  /** Names the file in the message. */
  id: string
  /** Names it among the composer's files. */
  url: string
  name: string
  attachmentType: AttachmentType
  mimeType: string
  /** Whether a picture may take the place of the name. */
  createThumbnail: boolean
  thumbnailUrl?: string
  /** A recording made in the app, not a file from elsewhere. */
  isAudioCreatedInQuorl?: boolean
  /** Of sound and film, in milliseconds. */
  playingTime?: number | null
  /** Of a series of medical images. */
  dicomMetadata?: DicomMetadata
}

export type TileGrid = { layout: GridLayout; size: GridSize }

/** Shipped with the app. */
export const AUDIO_THUMBNAIL_URL = '/static/recording.svg'
export const EXTERNAL_AUDIO_THUMBNAIL_URL = '/static/sound.svg'
export const IOS_VIDEO_THUMBNAIL = `data:image/svg+xml,${encodeURIComponent(
  '<svg xmlns="http://www.w3.org/2000/svg" width="512" height="512" viewBox="-12 -12 48 48" fill="none" stroke="#aaa" ' +
    'stroke-width="1.25" stroke-linejoin="round"><path d="M15 10l5-3v10l-5-3zM3 7h12v10H3z"/></svg>',
)}`

const DRAWABLE = ['image/jpeg', 'image/webp', 'image/gif', 'image/png', 'image/apng', 'image/svg+xml', 'image/bmp']

/** Null where the name says more. */
function getTilePicture(data: FileTileData, isIosApp: boolean): string | null {
  const { url, attachmentType, mimeType, createThumbnail, thumbnailUrl, isAudioCreatedInQuorl } = data
  if (!createThumbnail) return null
  if (attachmentType === AttachmentType.Video && isIosApp) return IOS_VIDEO_THUMBNAIL
  if (thumbnailUrl) return thumbnailUrl
  if (attachmentType === AttachmentType.Audio) {
    return isAudioCreatedInQuorl ? AUDIO_THUMBNAIL_URL : EXTERNAL_AUDIO_THUMBNAIL_URL
  }
  const isPicture = attachmentType === AttachmentType.Image || attachmentType === AttachmentType.Svg
  return isPicture && DRAWABLE.includes(mimeType) ? url : null
}

/** Sound has a shape of its own, whatever the others have. */
const getPictureSize = ({ attachmentType, thumbnailUrl }: FileTileData, { layout, size }: TileGrid) =>
  attachmentType === AttachmentType.Audio && !thumbnailUrl
    ? getGridResolution(GridSize.Medium, GridLayout.Landscape)
    : getGridResolution(size, layout)

export type TileLook = {
  grid: TileGrid
  isIosApp: boolean
  /** Says what the tile's button is for. */
  label: string
  use24Hours: boolean
}

/** Over the picture: images alone don't tell whose they are. */
function createSeriesFacts(make: ReturnType<typeof createElementMaker>, series: DicomMetadata, look: TileLook) {
  const { layout, size } = look.grid
  const style = `font-size: ${getFactsFontSize(layout, size)}px;`
  const groups = listSeriesFacts(series, look.use24Hours).map(facts =>
    make(
      'span',
      { class: 'dicomMetadataSubContainer' },
      ...facts.map(({ text, className }) => make('span', { class: className }, text)),
    ),
  )
  return make('span', { class: SERIES_FACTS, style }, ...groups)
}

/**
 * The element that stands for a file in the message being written. Its `data-` attributes are read when the message is
 * sent; its name and outline may come from anywhere and are never taken for markup.
 */
export function createFileTile(data: FileTileData, look: TileLook): string {
  const { grid, isIosApp, label } = look
  const { id, url, name, attachmentType, thumbnailUrl, isAudioCreatedInQuorl, playingTime, dicomMetadata } = data
  const make = createElementMaker()
  const picture = getTilePicture(data, isIosApp)
  const isAudio = picture && attachmentType === AttachmentType.Audio
  const kind = picture ? 'Thumb' : 'Basic'
  const small = picture && grid.size === GridSize.Small ? ' fileGridThumbButtonSmall' : ''
  const { width, height } = picture ? getPictureSize(data, grid) : getGridResolution(grid.size, grid.layout)
  const tile = make(
    'span',
    {
      id: crypto.randomUUID(),
      class: `${FILE_TILE} fileGrid${kind}Container ${NOT_EDITABLE}`,
      'data-url': url,
      'data-file-id': id,
      'data-attachment': attachmentType,
      'data-name': name,
      'data-dicom': dicomMetadata && 'true',
      'data-dicom-kind': dicomMetadata?.sopClassType,
      draggable: 'true',
      contenteditable: 'false',
      style: `width: ${width}px;${picture ? ` height: ${height}px;` : ''}`,
      'data-has-thumbnail': picture ? 'true' : undefined,
      'data-quorl-created': isAudio && isAudioCreatedInQuorl ? 'true' : undefined,
      'data-audio-has-thumb': isAudio && thumbnailUrl ? 'true' : undefined,
    },
    picture
      ? make('img', { src: picture, alt: name, title: name, loading: 'lazy' })
      : make('img', { class: 'fileGridBasicImage', src: SMALL_BASE64, alt: '' }),
    picture ? null : make('span', { class: 'fileGridBasicText' }, name),
    make('button', {
      type: 'button',
      draggable: 'false',
      class: `${FILE_BUTTON} fileGrid${kind}Button${small}`,
      'aria-label': label,
    }),
    picture && playingTime ? make('span', { class: 'fileGridTime' }, formatDuration(playingTime)) : null,
    picture && dicomMetadata ? createSeriesFacts(make, dicomMetadata, look) : null,
  )
  return tile.outerHTML
}
