/** What a DICOM object is, by its SOP class. */
export enum SopClassType {
  Default = 'Default',
  /** Structured report. */
  SR = 'SR',
  /** Presentation state. */
  PS = 'PS',
  PDF = 'PDF',
  /** Encapsulated clinical document. */
  CDA = 'CDA',
  ECG = 'ECG',
  Audio = 'Audio',
}

/** The first match wins: voice audio stands before the waveforms, whose prefix it shares. */
const SOP_CLASS_PREFIXES: readonly (readonly [prefix: string, type: SopClassType])[] = [
  ['1.2.840.10008.5.1.4.1.1.88.', SopClassType.SR],
  ['1.2.840.10008.5.1.4.1.1.78.6', SopClassType.SR],
  ['1.2.840.10008.5.1.4.1.1.79.1', SopClassType.SR],
  ['1.2.840.10008.5.1.4.1.1.11.1', SopClassType.PS],
  ['1.2.840.10008.5.1.4.1.1.104.1', SopClassType.PDF],
  ['1.2.840.10008.5.1.4.1.1.104.2', SopClassType.CDA],
  ['1.2.840.10008.5.1.4.1.1.9.4.1', SopClassType.Audio],
  ['1.2.840.10008.5.1.4.1.1.9', SopClassType.ECG],
]

export const SOP_CLASS_ICONS = {
  [SopClassType.Default]: 'dicomGeneralIcon',
  [SopClassType.SR]: 'dicomStructureReport',
  [SopClassType.PS]: 'dicomPresentationState',
  [SopClassType.CDA]: 'dicomCdaReport',
  [SopClassType.ECG]: 'dicomEcgFile',
  [SopClassType.PDF]: 'dicomPdfReport',
  [SopClassType.Audio]: 'dicomAudioFile',
} as const satisfies Record<SopClassType, string>

export function getSopClassType(uid: string): SopClassType {
  return SOP_CLASS_PREFIXES.find(([prefix]) => uid.startsWith(prefix))?.[1] ?? SopClassType.Default
}

export enum TransferSyntaxType {
  Video = 'Video',
  Image = 'Image',
}

const TRANSFER_SYNTAX_PREFIXES: readonly (readonly [prefix: string, type: TransferSyntaxType])[] = [
  ['1.2.840.10008.1.2.4.100', TransferSyntaxType.Video],
  ['1.2.840.10008.1.2.4.101', TransferSyntaxType.Video],
  ['1.2.840.10008.1.2.4.102', TransferSyntaxType.Video],
  ['1.2.840.10008.1.2.4.103', TransferSyntaxType.Video],
]

export function getTransferSyntaxType(uid: string): TransferSyntaxType {
  return TRANSFER_SYNTAX_PREFIXES.find(([prefix]) => uid.startsWith(prefix))?.[1] ?? TransferSyntaxType.Image
}

/** DICOM modality codes; `Default` stands for sources that are no DICOM. */
export enum Modality {
  Default = 'Default',
  CT = 'CT',
  MR = 'MR',
  PT = 'PT',
  CR = 'CR',
  DX = 'DX',
  XA = 'XA',
  MG = 'MG',
  NM = 'NM',
  RF = 'RF',
  US = 'US',
  ES = 'ES',
  ECG = 'ECG',
  SM = 'SM',
  SR = 'SR',
  OT = 'OT',
}

/** Stack scrolling and the 3D group. */
export const VOLUME_MODALITIES: readonly Modality[] = [Modality.PT, Modality.MR, Modality.CT]

export const WINDOW_PRESET_MODALITIES: readonly Modality[] = [Modality.PT, Modality.CT]

export enum DicomLoadType {
  All = 'All',
  Progressive = 'Progressive',
  ProgressiveBigFile = 'ProgressiveBigFile',
  Preview = 'Preview',
}

export enum PatientSex {
  M = 'M',
  F = 'F',
  O = 'O',
}

/** Between the scheme and the rest of an image id. */
export const IMAGE_ID_SEPARATOR = ':'

/** More than any machine takes; the viewer names each of them at once. */
export const MAX_FRAMES = 100_000
