import { AttachmentType, GIF_MIME, SVG_MIME } from '../media/file-types'
import { ViewerAction } from './viewer-tools'

export enum TileName {
  Tile1 = 'Tile1',
  Tile2 = 'Tile2',
  Tile3 = 'Tile3',
  Tile4 = 'Tile4',
  Tile5 = 'Tile5',
  Tile6 = 'Tile6',
}

export type ViewerLayout =
  ViewerAction.LayoutOneTile | ViewerAction.LayoutTwoTiles | ViewerAction.LayoutFourTiles | ViewerAction.LayoutSixTiles

type ViewerLayoutEntry = {
  count: number
  rows: number
  cols: number
  /** Taken while the panel is at most `maxWidth` pixels wide. */
  narrow?: { maxWidth: number; rows: number; cols: number }
}

export const VIEWER_LAYOUTS: Readonly<Record<ViewerLayout, ViewerLayoutEntry>> = {
  [ViewerAction.LayoutOneTile]: { count: 1, rows: 1, cols: 1 },
  [ViewerAction.LayoutTwoTiles]: { count: 2, rows: 1, cols: 2 },
  [ViewerAction.LayoutFourTiles]: { count: 4, rows: 2, cols: 2 },
  [ViewerAction.LayoutSixTiles]: { count: 6, rows: 2, cols: 3, narrow: { maxWidth: 1280, rows: 3, cols: 2 } },
}

/** Entries of the viewer's strip of thumbnails. */
export enum SortedThumbType {
  /** The head of a study. */
  Study = 'Study',
  /** A source that is no DICOM. */
  Default = 'Default',
  /** One image of a bi-plane pair. */
  DicomBiPlane = 'DicomBiPlane',
  Series = 'Series',
}

/** The two views of one examination, taken at the same time. */
export enum BiPlaneImageType {
  A = 'A',
  B = 'B',
}

/** How a source is shown. */
export enum ViewMode {
  /** A picture through Cornerstone, with its tools. */
  CsImage = 'CsImage',
  Image = 'Image',
  Svg = 'Svg',
  /** Audio and video. */
  Player = 'Player',
  Pdf = 'Pdf',
  /** Taken out of a DICOM object. */
  DicomPdf = 'DicomPdf',
  Dicom = 'Dicom',
  DicomBiPlane = 'DicomBiPlane',
  /** A structured report as a document. */
  DicomSr = 'DicomSr',
  Text = 'Text',
  Unknown = 'Unknown',
}

/** Null for what the viewer doesn't open. */
export const VIEW_MODE_BY_ATTACHMENT_TYPE: Readonly<Record<AttachmentType, ViewMode | null>> = {
  [AttachmentType.Image]: ViewMode.CsImage,
  [AttachmentType.Svg]: ViewMode.Svg,
  [AttachmentType.Audio]: ViewMode.Player,
  [AttachmentType.Video]: ViewMode.Player,
  [AttachmentType.PDF]: ViewMode.Pdf,
  [AttachmentType.Zip]: null,
  [AttachmentType.MedicalImage]: ViewMode.Dicom,
  [AttachmentType.Presentation]: null,
  [AttachmentType.Spreadsheet]: null,
  [AttachmentType.Text]: ViewMode.Text,
  [AttachmentType.Known]: null,
  [AttachmentType.Unknown]: null,
}

export const VIEWABLE_ATTACHMENT_TYPES: readonly AttachmentType[] = Object.values(AttachmentType).filter(
  type => VIEW_MODE_BY_ATTACHMENT_TYPE[type],
)

/** Their content serves as thumbnail when they have none. */
export const IMAGE_VIEW_MODES: readonly ViewMode[] = [ViewMode.CsImage, ViewMode.Image, ViewMode.Svg]

/** Drawn on the ground for transparent pictures. */
export const TRANSPARENT_IMAGE_MIMES: readonly string[] = [
  'image/png',
  GIF_MIME,
  'image/webp',
  SVG_MIME,
  'image/x-icon',
  'image/vnd.microsoft.icon',
]

/** Where the viewer was opened from. */
export enum ViewerSourceOrigin {
  Chat = 'Chat',
  Editor = 'Editor',
  /** Images of a study source. */
  Wado = 'Wado',
}
