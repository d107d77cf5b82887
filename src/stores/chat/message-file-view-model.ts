/*
 * Holds the state of one file of a message for its tile: where it lies, its preview, its playing
 * time and the progress of sending and receiving. The constructor starts a load, and the end of
 * receiving starts another; a preview that arrives by itself takes a shorter way. All of them end
 * in setFacts, which alone decides which preview address is kept and releases the others. Where
 * looks are given, a preview is shown only if the file's look is among them.
 */
import { actionBound, computed, observable, runInAction } from 'mobx'
import { BaseStore } from 'src/core/base/base-store'
import { bind } from 'src/core/base/decorators'
import { SOP_CLASS_ICONS, type SopClassType } from 'src/core/viewer/dicom-kinds'
import { ATTACHMENT_TYPE_ICONS, AttachmentType, THUMB_SUFFIX, ThumbKind } from 'src/core/media/file-types'
import { createPreviewAddress, releaseAddress } from 'src/core/hostile-markup/drawings'
import { isPictureTooLarge } from 'src/core/media/picture-size'
import { readPlayingTime } from 'src/storage/media/playing-times'
import { MediaService } from 'src/storage/media-service'
import type { PrivateSQL } from 'src/storage/private-sql'
import type { FileRecord } from 'src/storage/records'
import { getLook } from '../communication/file-look'
import type { SessionStore } from '../session/session-store'

type FileFacts = { dir: string | null; thumbnail: string | null; exists: boolean }

/** One file of a shown message: whether it is here, how it looks, and how far it has come. */
export class MessageFileViewModel extends BaseStore {
  readonly data: FileRecord
  /** Where it lies on the device; nothing in the browser. */
  filePath: string | null = null
  /** Tells a load that was overtaken by a newer one. */
  private loads = 0

  @observable accessor oDir: string | null = null
  /** Address of the preview. */
  @observable accessor oThumbnail: string | null = null
  /** Whoever answers it has seen another preview, or another series: only its name is what they have answered. */
  @observable accessor oLooksOther = false
  @observable accessor oExist = false
  @observable accessor oExistSegments = 0
  @observable accessor oReceiving = false
  /** Of sound and film that is here, in milliseconds. */
  @observable accessor oPlayingTime: number | null = null
  /** Null while this device doesn't send it. */
  @observable accessor oSentSegments: number | null = null

  constructor(
    readonly order: number,
    data: FileRecord,
    readonly el: HTMLElement,
    readonly _session: SessionStore,
    private readonly looks?: readonly string[],
  ) {
    super(data.id)
    // A copy, since refreshDir writes a newer dir and thumb into it; the caller's record keeps its
    // own.
    this.data = { ...data }
    this.load()
  }

  private get db() {
    return this._session.db
  }

  /**
   * The words are drawn over the preview, so they need one, and a font size of 0 turns them off.
   */
  @computed get cShowDicomMetadata(): boolean {
    const { cThumbMetadataPreviewFontSize } = this._session.editorStore._editorDicomStore
    return !!this.data.dicomMetadata && !!this.oThumbnail && cThumbMetadataPreviewFontSize > 0
  }

  /** For the viewer: without what only its author says of it, where somebody has answered something else. */
  get seen(): FileRecord {
    // With ThumbKind.None no preview is looked for either, and the three texts are overwritten in
    // a copy, so data itself still has them.
    if (!this.oLooksOther) return this.data
    const { dicomMetadata: series } = this.data
    const words = { patientName: undefined, studyDescription: undefined, seriesDescription: undefined }
    return { ...this.data, thumb: ThumbKind.None, ...(series && { dicomMetadata: { ...series, ...words } }) }
  }

  /**
   * For callers that can't await: a failure is logged and leaves the facts as they were.
   */
  private load(refreshDir = false) {
    this.initialize(refreshDir).catch(error => console.error(`File ${this.data.id} could not be read`, error))
  }

  @bind async initialize(refreshDir = false): Promise<void> {
    // Each load takes the next number. If the number has moved on after the waiting, a newer load
    // is responsible for dir and existence.
    const load = ++this.loads
    if (refreshDir) await this.refreshDir()
    const { hash } = this.data
    const dir = await this.db.uncheckedFiles.findDir(this.data)
    // A preview that is already shown is kept and not read again. Without a dir, the file counts
    // as not here.
    const [exists, path, thumbnail] = await Promise.all([
      dir ? this.db.files.isFileExist(dir, hash) : false,
      dir ? this.db.files.getFilePath(dir, hash) : undefined,
      this.oThumbnail ?? this.readPreview(dir),
    ])
    // The overtaken load still hands in its preview, so that the address is either used or
    // released, but it repeats the current dir and existence instead of its own older ones.
    if (load !== this.loads) return this.setFacts({ dir: this.oDir, thumbnail, exists: this.oExist })
    this.filePath = path ?? null
    // The dir is kept only with the file itself: a dir that was found without it gives null.
    this.setFacts({ dir: exists ? dir : null, thumbnail, exists })
    if (exists) await this.readPlayingTime(dir)
  }

  private async readPlayingTime(dir: string) {
    const { hash, attachmentType, thumb } = this.data
    const isPlayed = attachmentType === AttachmentType.Audio || attachmentType === AttachmentType.Video
    // Read once; later loads find the time already set.
    if (!isPlayed || thumb === ThumbKind.None || this.oPlayingTime !== null) return
    const url = await this.db.files.getFileUrl(dir, hash)
    if (!url) return
    const time = await readPlayingTime(hash, url)
    // The address was needed for measuring only.
    releaseAddress(url)
    runInAction(() => (this.oPlayingTime = time))
  }

  /** Of this very file: the same content may have come from somebody else only. */
  private async refreshDir() {
    // Falls back to the data at hand if the record is gone, and an empty dir doesn't replace a
    // known one.
    const { dir, thumb } = (await this.db.File.read.single(this.data.id)) ?? this.data
    Object.assign(this.data, { dir: dir || this.data.dir, thumb })
  }

  private async readPreview(dir: string): Promise<string | null> {
    const { hash, thumb, attachmentType } = this.data
    const preview = dir ? await MessageFileViewModel.getFilePreview(this.db, dir, hash, thumb, attachmentType) : null
    // Without looks there is nothing to compare. Otherwise the look is worked out with the dir in
    // use, and a preview that doesn't match is released before anybody sees it.
    if (!this.looks || this.looks.includes(await getLook(this.db.files, { ...this.data, dir }))) return preview
    releaseAddress(preview)
    runInAction(() => (this.oLooksOther = true))
    return null
  }

  @bind async handleThumbReceived(): Promise<void> {
    await this.refreshDir()
    // Only the preview is new here, so dir and existence are passed on unchanged.
    const thumbnail = this.oThumbnail ?? (await this.readPreview(this.data.dir))
    this.setFacts({ dir: this.oDir, thumbnail, exists: this.oExist })
  }

  @actionBound private setFacts({ dir, thumbnail, exists }: FileFacts) {
    // A load may end after the tile is gone; its address would then have no owner left to release
    // it.
    if (this.destroyed) return releaseAddress(thumbnail)
    this.oDir = dir
    // The first preview stays. If two loads each bring one, the second address is released, so the
    // picture on the page keeps a valid one.
    if (this.oThumbnail && thumbnail !== this.oThumbnail) releaseAddress(thumbnail)
    else this.oThumbnail = thumbnail
    if (this.oThumbnail) this.oLooksOther = false // it was still to come
    this.oExist = exists
  }

  @actionBound handleSegmentSent(segment: number) {
    this.oSentSegments = segment
  }
  @actionBound handleSendingStopped() {
    this.oSentSegments = null
  }
  @actionBound handleSegmentReceived(segment: number) {
    this.oReceiving = true
    // A count, not an index: after segment 0 it is 1.
    this.oExistSegments = segment + 1
  }
  @actionBound handleReceivingStopped() {
    this.oReceiving = false
    // The file may have got its dir while it was received, so the record is read again first.
    this.load(true)
  }

  @bind override destroy() {
    super.destroy()
    // Releases the preview that was set; one that a load still brings is released by setFacts.
    releaseAddress(this.oThumbnail)
  }

  /**
   * Gives an address that the caller has to release, or null. A thumbnail lies beside the file
   * under its hash with a suffix, an original under the hash alone.
   */
  static async getFilePreview(
    db: Pick<PrivateSQL, 'files'>,
    dir: string,
    hash: string,
    thumb: ThumbKind,
    attachmentType: AttachmentType,
  ): Promise<string | null> {
    // An archive of images is no picture; before its contents, anything may stand.
    const isArchive = thumb === ThumbKind.Original && attachmentType === AttachmentType.MedicalImage
    if (thumb === ThumbKind.None || thumb === ThumbKind.Awaited || isArchive) return null
    const name = thumb === ThumbKind.Thumb ? `${hash}${THUMB_SUFFIX}` : hash
    const url = (await db.files.getFileUrl(dir, name)) ?? null
    if (!url) return null
    const isDrawing = thumb === ThumbKind.Original && attachmentType === AttachmentType.Svg
    // A file that is served as a drawing is treated as one, whatever its record says: a photo with
    // the type image/svg+xml goes on to the steps for drawings below.
    if (!isDrawing && !(await MediaService.isServedAsDrawing(url))) {
      // The size is read from parts of the file, so a huge picture is refused before it is handed
      // out for display.
      if (!(await isPictureTooLarge((offset, length) => MediaService.fetchRange(url, offset, length), true))) return url
      releaseAddress(url)
      return null
    }
    // A drawing is never shown from its own address. It is read whole and gets a new one from
    // createPreviewAddress; if it can't be read, there is no preview.
    const blob = await MediaService.getBlobFromUrl(url)
    releaseAddress(url)
    return blob && createPreviewAddress(blob)
  }

  static getFileIcon(attachmentType: AttachmentType, sopClassType?: SopClassType) {
    // The kind of the series, where known, goes before the general icon for medical images.
    if (sopClassType) return SOP_CLASS_ICONS[sopClassType]
    return attachmentType === AttachmentType.MedicalImage ? 'dicomGeneralIcon' : ATTACHMENT_TYPE_ICONS[attachmentType]
  }
}
