/**
 * What the page that searches a hospital's archive and the window around it tell one another: plain objects with a
 * `type` and a `payload`. "Out" and "In" are seen from the page.
 */
export const TABRIX_TAB_ID = 'tabrix'
export const TABRIX_PAGE = '/tabrix/index.html'

export enum IframeQidoMessageOut {
  Init = 'Init',
  SelectContact = 'SelectContact',
  OpenStudy = 'OpenStudy',
  EncryptCredentials = 'EncryptCredentialsOut',
  DecryptCredentials = 'DecryptCredentialsOut',
}

export enum IframeQidoMessageIn {
  UpdateEnvironment = 'UpdateEnvironment',
  UpdateUserId = 'UpdateUserId',
  UpdateLanguage = 'UpdateLanguage',
  UpdateTheme = 'UpdateTheme',
  EncryptCredentials = 'EncryptCredentialsIn',
  DecryptCredentials = 'DecryptCredentialsIn',
}

/**
 * With `ctrlKey` the contacts join those who are addressed already. `names`: what the studies call them, by their numbers.
 */
export type SelectContactPayload = { userIds: string[]; ctrlKey: boolean; names?: Record<string, string[]> }

export type SeriesItem = { url: string; numberOfFrames?: number }

export type SeriesMetadata = {
  patientName?: string
  /** Milliseconds, as all dates here. */
  patientBirthDate?: number
  patientSex?: string
  /** Empty when unknown. */
  studyId: string
  studyDate?: number
  studyDescription?: string
  seriesId: string
  seriesDescription?: string
  seriesNumber?: string
  /** Frames of the whole series. */
  seriesLength: number
  seriesDate?: number
  modality: string
  sopClassId: string
  institutionName?: string
  accessionNumber?: string
}

/** By study, then by series; both keep the order in which they were chosen. */
export type StudySeriesMap = Record<string, Record<string, { items: SeriesItem[]; metadata: SeriesMetadata }>>

export type OpenStudyPayload = { data: StudySeriesMap; username?: string; password?: string }

export type ThemePayload = { darkMode: boolean; color: { hue: number; saturation: number } }

export type Credentials = { username: string; password: string }
export type CredentialsPayload = Credentials & { requestId: string }
/** In place of a login that the host can't read, such as one from before a browser's last start. */
export type CredentialsFailure = { requestId: string; isFailed: true }

export type PayloadsOut = {
  [IframeQidoMessageOut.Init]: undefined
  [IframeQidoMessageOut.SelectContact]: SelectContactPayload
  [IframeQidoMessageOut.OpenStudy]: OpenStudyPayload
  [IframeQidoMessageOut.EncryptCredentials]: CredentialsPayload
  [IframeQidoMessageOut.DecryptCredentials]: CredentialsPayload
}

export type PayloadsIn = {
  [IframeQidoMessageIn.UpdateEnvironment]: { isWeb: boolean }
  [IframeQidoMessageIn.UpdateUserId]: { userId: string }
  [IframeQidoMessageIn.UpdateLanguage]: { language: string }
  [IframeQidoMessageIn.UpdateTheme]: ThemePayload
  [IframeQidoMessageIn.EncryptCredentials]: CredentialsPayload | CredentialsFailure
  [IframeQidoMessageIn.DecryptCredentials]: CredentialsPayload | CredentialsFailure
}
