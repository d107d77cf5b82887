import { bind } from 'src/core/base/decorators'
import { Environment } from 'src/core/environment/environment'
import { getAttachmentTypeByMimeType } from 'src/core/media/attachment-type'
import { DICOM_MIME } from 'src/core/media/file-types'
import { Modality } from 'src/core/viewer/dicom-kinds'
import { ViewMode } from 'src/core/viewer/viewer-sources'
import type { FileRecord } from 'src/storage/records'
import type { SessionStore } from '../../session/session-store'
import { findStored } from '../sources/chat-sources'
import { getViewMode } from '../sources/source-stores'
import type { ViewerSource } from '../sources/viewer-source'
import type { SeriesAhead } from './series-ahead'
import { getLoadedImagingPart } from './viewer-cs-source'

/** Whoever only passes over a series doesn't stay so long. */
const DWELL_MS = 30
/** Whoever hasn't pressed by then is busy with something else. */
const HELD_MS = 10_000
/** A film is one file, which would have to be read as a whole. */
const MAX_FILE_SIZE = 32 * 1024 * 1024

type Series = Pick<ViewerSource, 'id' | 'fileHash' | 'draftFile' | 'size' | 'type' | 'attachmentType' | 'dicomMetadata'>
type Content = Blob | null | undefined

const getKey = ({ id, fileHash, draftFile }: Series) => [id, fileHash, draftFile].join()

const isReadable = (series: Series) =>
  getViewMode(series) === ViewMode.Dicom &&
  series.dicomMetadata?.modality !== Modality.XA &&
  (series.type !== DICOM_MIME || series.size <= MAX_FILE_SIZE)

/** The series at which somebody points: when they press, its first image is there already. */
export class ApproachedSeries {
  private pointed: { key: string } | undefined
  private ahead: SeriesAhead | undefined
  private timer: ReturnType<typeof setTimeout> | undefined

  constructor(
    private readonly session: Pick<SessionStore, 'db' | 'editorStore'>,
    private readonly isShown: (id: string) => boolean,
  ) {}

  /** A file of a message. */
  pointAtFile(file: FileRecord) {
    this.point({ ...file, fileHash: file.hash }, () => findStored(this.session.db, file))
  }

  /** A file of the message that is being written, by the address of its tile. */
  pointAtDraft(url: string) {
    const { editorStore, db } = this.session
    const file = editorStore._editorFilesStore.urlToFileInput.get(url)
    if (!file) return
    const { id: draftFile, size, mimeType: type, dicomMetadata } = file
    const attachmentType = getAttachmentTypeByMimeType(type)
    this.point({ id: url, draftFile, size, type, dicomMetadata, attachmentType }, () =>
      db.files.getEditorFile(draftFile),
    )
  }

  private point(series: Series, find: () => Promise<Content>) {
    const key = getKey(series)
    // Elsewhere than in a browser a file comes into memory as a whole.
    if (key === this.pointed?.key || !Environment.isWeb) return
    this.leave()
    if (!isReadable(series) || this.isShown(series.id)) return
    const pointed = { key }
    this.pointed = pointed
    this.timer = setTimeout(() => void this.read(pointed, series.type, find), DWELL_MS)
  }

  private async read(pointed: { key: string }, type: string, find: () => Promise<Content>) {
    const part = getLoadedImagingPart()
    const content = part && (await find().catch(() => null))
    if (pointed !== this.pointed) return // nor if somebody has gone away and come back
    if (content) this.ahead = new part.SeriesAhead(content, type)
    this.timer = setTimeout(this.leave, HELD_MS)
  }

  /** Somebody has pressed. What was read belongs to the caller, who lets go of it. */
  take(series: Series): SeriesAhead | undefined {
    const ahead = getKey(series) === this.pointed?.key ? this.ahead : undefined
    if (ahead) this.ahead = undefined
    this.leave()
    return ahead
  }

  /** Nobody has pressed. */
  @bind leave() {
    clearTimeout(this.timer)
    this.ahead?.drop()
    this.ahead = undefined
    this.pointed = undefined
  }
}
