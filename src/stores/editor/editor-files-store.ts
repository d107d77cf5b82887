import { getAttachmentTypeByMimeType } from 'src/core/media/attachment-type'
import { makeDefaultFileName } from 'src/core/media/default-file-name'
import { BaseStore } from 'src/core/base/base-store'
import { bind, log } from 'src/core/base/decorators'
import { Environment } from 'src/core/environment/environment'
import { FILE_CHUNK_SIZE, THUMB_SUFFIX, ThumbKind } from 'src/core/media/file-types'
import { translate } from 'src/core/language/i18n'
import { workSideBySide } from 'src/core/concurrency/side-by-side'
import { findBlob } from 'src/storage/media/blob-addresses'
import { getPlayingTime } from 'src/storage/media/playing-times'
import { MediaService } from 'src/storage/media-service'
import { saveDownload } from 'src/storage/save-download'
import type { SessionStore } from '../session/session-store'
import { getMediaElementsFromHtml, parseHtml } from './draft-html'
import type { CopiedFile } from './copied-text'
import type { EditorStore } from './editor-store'
import type { FileInput, UrlToFileInput } from './file-input'
import { getOwnNames } from './file-names'
import { type DeviceFile, FileSaver, type TypedFile } from './file-saver'
import { isPreviewable } from './insert-kind'
import { InsertQuestions } from './insert-questions'
import { findQuietPlace, findTile, getDistance, preparePlaceForTile } from './tile-place'
import { createFileTile } from './tiles/file-tile'
import { TILES } from './tiles/tile-classes'

export type AddedFile = {
  /** By which its tile is to name it; any when nobody asks for it. */
  id?: string
  blob: Blob
  name: string
  /** For what the content alone doesn't tell: sound without a picture lies in the same containers as film. */
  mimeType?: string
  /** Made in the app for this message. */
  isRecording?: boolean
  /** Where it lay in a folder that somebody has added. */
  path?: string
}
export type ReplacedImage = { size: number; id: string; url: string; thumbUrl?: string }
/** `url` is how the message names it. */
export type SavedFile = { url: string; file: FileInput }
/** `address` is to be revoked. */
type FileSource = {
  address: string
  name: string
  size: number
  type: string
  hasPicture: boolean
  isSeries: boolean
}
type CopiedFacts = Omit<CopiedFile, 'place'>
export type Insert = (added: readonly SavedFile[]) => void

/** More at once would only need more memory. */
const SIDE_BY_SIDE = 24
const CLEANING_INTERVAL_MS = 30 * 60_000

/** Whoever has left reads nothing any more, and the next one needn't know how their files are called. */
type Reader = Pick<SessionStore, 'destroyed'>

/** Beside the message, which goes on; all of them at once. */
function tell(reader: Reader, message: string, files: readonly { name: string }[]) {
  if (!files.length || reader.destroyed) return
  const names = files.map(({ name }) => name).join(', ')
  BaseStore.emitError({ message, options: { names }, flash: true })
}

const hasPicture = (added: readonly SavedFile[]) => added.some(({ file }) => file.thumb || file.hasPicture)

const reportLost = (reader: Reader, files: readonly { name: string }[], saved: readonly unknown[]) =>
  tell(
    reader,
    'flash.errors.files_not_attached',
    files.filter((_, i) => !saved[i]),
  )

/** Their message was sent or cleared meanwhile; no other one gets them. */
export const reportLate = (reader: Reader, files: readonly Pick<AddedFile, 'name' | 'path'>[]) => {
  const names = new Set(files.map(({ name, path = name }) => path.split('/')[0]))
  tell(
    reader,
    'flash.errors.message_gone',
    Array.from(names, name => ({ name })),
  )
}

function reportGone(reader: Reader, name: string): null {
  const notice = name ? { message: 'flash.errors.file_gone', options: { name } } : { message: 'flash.errors.path_gone' }
  if (!reader.destroyed) BaseStore.emitError(notice)
  return null
}

/** All messages that are being made: what one of them uses is no trash to the others. */
const open = new Set<EditorFilesStore>()

/** The files of the message being written. Their content is stored at once; the message only names it. */
export class EditorFilesStore extends BaseStore {
  /** Replaced, never changed: a queued message keeps the map that it got. */
  urlToFileInput: UrlToFileInput = new Map()
  readonly questions = new InsertQuestions()
  private readonly saver: FileSaver
  readonly saveSeries: FileSaver['saveSeries']
  readonly endSaving: FileSaver['end']
  private readonly cleaning = setInterval(() => void this.clearTrash(), CLEANING_INTERVAL_MS)

  constructor(
    readonly _session: SessionStore,
    readonly _editorStore: EditorStore,
  ) {
    super('EditorFiles')
    open.add(this)
    this.saver = new FileSaver(_session)
    this.saveSeries = this.saver.saveSeries
    this.endSaving = this.saver.end
  }

  get oFileWriteProgress() {
    return this.saver.oFileWriteProgress
  }

  /**
   * For what takes a while: where the caret is now, or behind that paragraph when somebody has gone on writing. A word or a
   * dose is never torn apart.
   */
  keepPlace(): Insert {
    const place = this._editorStore.oEditor?.getRange().cloneRange()
    return added => {
      const { oEditor, changeContent } = this._editorStore
      const end = place && oEditor && findQuietPlace(oEditor, place)
      if (!end) return this.insert(added)
      changeContent(true, () => {
        const tiles = added.map(this.attach).join('&nbsp;')
        end.insertNode(end.createContextualFragment(`${getDistance(end, hasPicture(added))}${tiles}&nbsp;`))
      })
    }
  }

  /** Where the caret was, if nothing else is said. `mayAsk`: whether they get previews. False when one could not be attached, which has been reported. */
  @bind @log() async addFiles(files: readonly AddedFile[], insert = this.keepPlace(), mayAsk = true): Promise<boolean> {
    const { addLoadingTask, removeLoadingTask, _editorDicomStore } = this._editorStore
    const task = addLoadingTask()
    /** The message that they are meant for may be gone. */
    const isOver = () => !this._editorStore.oLoadingTasks.has(task)
    try {
      const plain = await _editorDicomStore.takeImages(files, insert)
      const typed = await this.describe(plain)
      const saving = this.saveAll(typed, isOver, mayAsk)
      const { oEditor } = this._editorStore
      const insertAll = () => this.insertInTurn(saving, isOver, insert)
      const count = await (oEditor ? oEditor.together(insertAll) : insertAll())
      if (isOver()) {
        reportLate(this._session, files)
        await this.clearTrash()
      } else reportLost(this._session, typed, await Promise.all(saving))
      return !isOver() && count === plain.length
    } finally {
      removeLoadingTask(task)
    }
  }

  /** Group after group, in the order of the files. Answers how many there are. */
  private async insertInTurn(saving: readonly Promise<SavedFile | null>[], isOver: () => boolean, insert: Insert) {
    let groups: SavedFile[][] = []
    let count = 0
    let undoneBefore = this._editorStore.oEditor?.countUndone()
    for (const group of MediaService.sliceArrayToChunks(saving)) {
      const added = (await Promise.all(group)).filter(file => file !== null)
      if (added.length && !isOver()) {
        const urls = this.getShownUrls()
        const isShown = ({ url }: SavedFile) => urls.has(url)
        const undoneCount = this._editorStore.oEditor?.countUndone() ?? undoneBefore
        // What somebody has deleted stays away.
        if (undoneCount === undoneBefore) groups = groups.filter(files => files.some(isShown))
        // Somebody has undone their coming: once others have come, doing it again would not bring them back.
        const undone = groups.filter(files => !files.some(isShown)).flat()
        const all = [...undone, ...added]
        const last = groups.flat().findLast(isShown)?.url
        if (!last || !this.insertAt(last, all, false, false)) insert(all)
        groups.push(added)
        count += added.length
        undoneBefore = undoneCount
      }
      this.endSaving(added)
      // Several may be ready at once: whoever looks at the page sees it move.
      await new Promise(resolve => setTimeout(resolve))
    }
    this._editorStore.updateContent()
    return count
  }

  private getShownUrls(): Set<string | undefined> {
    const { oEditor, oContent } = this._editorStore
    const tiles = (oEditor?.body ?? parseHtml(oContent)).querySelectorAll<HTMLElement>(TILES)
    return new Set(Array.from(tiles, ({ dataset }) => dataset.url))
  }

  /** What was recorded for the message goes into it, and the recorder closes. */
  @bind @log('blob', 'isAudioCreatedInQuorl') async insertRecorderFile(blob: Blob, isAudioCreatedInQuorl?: boolean) {
    const mimeType = blob.type.split(';')[0]
    const name = makeDefaultFileName(mimeType)
    const recording = { blob, name, ...(isAudioCreatedInQuorl && { mimeType, isRecording: true }) }
    const attach = () =>
      this.addFiles([recording]).catch(error => {
        console.error('A recording could not be attached', error)
        return false
      })
    // Nobody can record the same again. Without a gap: an empty message would be for whoever is chosen by now.
    await this._editorStore.whileLoading(async isOver => {
      this._editorStore.closeMediaRecorder()
      while ((isOver() || !(await attach())) && !this._session.destroyed) {
        if (await saveDownload(this._session.db.files, name, blob)) {
          return BaseStore.emitWarning({ message: 'flash.warnings.recording_downloaded', options: { name } })
        }
        if (!(await this.questions.askToRepeat(name))) return
      }
    })
  }

  /** Behind the file that it shows. Answers the new tile's id, or null without one. */
  @bind
  @log('id', 'name', 'blob', 'containerElId')
  async addNewScreenshot(id: string, name: string, blob: Blob, containerElId: string): Promise<string | null> {
    const insert: Insert = added => {
      if (!this.insertAt(containerElId, added, false)) this.insert(added)
    }
    await this.addFiles([{ id, name, blob }], insert, false) // the viewer may lie over the question
    return this.findTile(id)?.id ?? null
  }

  /** In the place of a picture, with its name. Null when that has gone meanwhile, or the new one was not stored. */
  @bind
  @log('containerElId', 'name', 'newImage')
  async replaceImageFile(containerElId: string, name: string, newImage: Blob): Promise<ReplacedImage | null> {
    const id = crypto.randomUUID()
    const insert: Insert = ([{ url, file }]) => {
      this.insertAt(containerElId, [{ url, file: { ...file, name } }], true)
    }
    await this.addFiles([{ id, name, blob: newImage }], insert, false)
    const [tile, input] = [this.findTile(id), this.getFileInputById(id)]
    if (!tile || !input) return null
    return { size: input.size, id: tile.id, url: input.url, thumbUrl: input.thumb?.url }
  }

  /** A file of this message with the address that names it. */
  @bind @log('id') getFileInputById(id: string): (FileInput & { url: string }) | null {
    const [url, file] = [...this.urlToFileInput].find(([, file]) => file.id === id) ?? []
    return url !== undefined && file ? { url, ...file } : null
  }

  private findTile(fileId: string): HTMLElement | undefined {
    const tiles = getMediaElementsFromHtml(this._editorStore.oContent).mediaElements
    return tiles.find(({ dataset }) => dataset.fileId === fileId)
  }

  /** Behind a tile or in its place, wherever the caret is. False when it is no longer there. */
  private insertAt(place: string, added: readonly SavedFile[], isReplaced: boolean, isStep = true): boolean {
    return this._editorStore.changeContent(isStep, body => {
      const tile = findTile(body, place)
      if (!tile) return false
      const html = added.map(this.attach).join('&nbsp;')
      const nodes = [...parseHtml(html).childNodes]
      if (isReplaced) tile.replaceWith(...nodes)
      else tile.after('\u00A0', ...nodes)
      return true
    })
  }

  /** Names and types of those that hold anything. */
  private async describe(files: readonly AddedFile[]): Promise<TypedFile[]> {
    const filled = files.filter(({ blob }) => blob.size)
    tell(
      this._session,
      'flash.errors.file_has_no_content',
      files.filter(({ blob }) => !blob.size),
    )
    const names = getOwnNames(
      this.getAttachedNames(),
      filled.map(({ name }) => name),
    )
    return Promise.all(
      workSideBySide(filled, SIDE_BY_SIDE, async (file, i) => ({
        ...{ ...file, name: names[i], mimeType: file.mimeType ?? (await MediaService.getMimeTypeFromBlob(file.blob)) },
      })),
    )
  }

  /** Each as soon as it is stored, in their order; without those that failed. */
  private saveAll(files: readonly TypedFile[], isOver: () => boolean, mayAsk: boolean): Promise<SavedFile | null>[] {
    const { oGenerateThumb, oAskGeneratePreview } = this._session.userSettingsStore
    const isAsked =
      mayAsk && !oGenerateThumb && oAskGeneratePreview && files.some(({ mimeType }) => isPreviewable(mimeType))
    const answer = isAsked ? this.questions.askForPreviews() : oGenerateThumb
    // Nobody's answer is waited for: the originals may be gone by then.
    const wish = { hasPicture: isAsked || oGenerateThumb, keepsSize: false }
    return workSideBySide(files, SIDE_BY_SIDE, async file => {
      const saved = isOver() ? null : await this.saver.save(file, wish)
      if (!saved || (await answer)) return saved
      if (saved.file.thumb) URL.revokeObjectURL(saved.file.thumb.url)
      return { url: saved.url, file: { ...saved.file, thumb: null, hasPicture: false } }
    })
  }

  private getWish = () => ({ hasPicture: this._session.userSettingsStore.oGenerateThumb, keepsSize: false })

  /** For places within a text; null for what is no picture. */
  async savePictures(files: readonly (AddedFile | null)[]): Promise<(SavedFile | null)[]> {
    const wish = this.getWish()
    const filled = files.map(file => (file?.blob.size ? file : null))
    const typed = await this.describe(filled.filter(file => file !== null))
    const saved = await Promise.all(
      workSideBySide(typed, SIDE_BY_SIDE, file =>
        file.mimeType.startsWith('image/') ? this.saver.save(file, wish) : null,
      ),
    )
    reportLost(this._session, typed, saved)
    return filled.map(file => (file ? (saved.shift() ?? null) : null))
  }

  /** Of a phone's clipboard. */
  @bind @log() async addFromDevice(file: DeviceFile, insert = this.keepPlace()) {
    await this._editorStore.whileLoading(async isOver => {
      const isSmall = file.size <= FILE_CHUNK_SIZE
      const blob = isSmall ? await MediaService.getBlobFromUrl(file.url) : null
      if (isOver()) return reportLate(this._session, [file])
      if (blob) {
        await this.addFiles([{ blob, name: file.name }], insert)
        return
      }
      const [name] = getOwnNames(this.getAttachedNames(), [file.name])
      const saved = isSmall ? null : await this.saver.saveFromDevice({ ...file, name }, this.getWish())
      if (isOver()) reportLate(this._session, [file])
      else if (saved) insert([saved])
      else reportLost(this._session, [file], [saved])
      if (saved) this.endSaving([saved])
    })
  }

  /**
   * A file that stands in this message or in another one, for another tile; `others` come with it. Null when it is gone,
   * which is reported.
   */
  @bind @log() async takeOver(
    { id, url = '', name }: CopiedFacts,
    others: readonly SavedFile[] = [],
    isOver = () => false,
    insert = this.keepPlace(),
  ) {
    const known = this.urlToFileInput.get(url)
    if (known) return { url, file: known }
    const source = (await this.findUnsent(url)) ?? (await this.findStored(id))
    if (!source) return reportGone(this._session, name)
    const { address, size, type, isSeries, hasPicture } = source
    try {
      const isLarge = !Environment.isWeb && size > FILE_CHUNK_SIZE && !isSeries
      const blob = isLarge ? null : (findBlob(address) ?? (await MediaService.getBlobFromUrl(address)))
      if (!blob && !isLarge) return reportGone(this._session, source.name)
      if (blob && isSeries) {
        if (isOver()) reportLate(this._session, [source])
        else await this.addFiles([{ blob, name: source.name }], insert)
        return null
      }
      const taken = [...this.getAttachedNames(), ...others.map(({ file }) => file.name)]
      const [ownName] = getOwnNames(taken, [source.name])
      const wish = { hasPicture, keepsSize: true }
      const file = { name: ownName, mimeType: type }
      const saved = blob
        ? await this.saver.save({ ...file, blob }, wish)
        : await this.saver.saveFromDevice({ ...file, url: address, size }, wish)
      reportLost(this._session, [file], [saved])
      return saved
    } finally {
      URL.revokeObjectURL(address)
    }
  }

  /** Of a message that has just been sent: until it is stored, its files lie where the composer had them. */
  private async findUnsent(url: string): Promise<FileSource | null> {
    const { communicationStore, db } = this._session
    const unsent = communicationStore.cUnsentQmails.flatMap(({ urlToFileInput }) => urlToFileInput.get(url) ?? [])
    const [file] = unsent
    const address = file && (await db.files.getEditorFileUrl(file.id))
    if (!address) return null
    const { name, size, mimeType: type, dicomMetadata, thumb, hasPicture = thumb !== null } = file
    return { address, name, size, type, hasPicture, isSeries: Boolean(dicomMetadata) }
  }

  private async findStored(id: string): Promise<FileSource | null> {
    const { db } = this._session
    const record = await db.File.read.single(id)
    const dir = record && (await db.uncheckedFiles.findDir(record))
    const address = dir ? await db.files.getFileUrl(dir, record.hash) : undefined
    if (!record || !address) return null
    const { name, size, type, dicomMetadata, thumb } = record
    return { address, name, size, type, hasPicture: thumb !== ThumbKind.None, isSeries: Boolean(dicomMetadata) }
  }

  /** Where the caret is, as if they came from the device. */
  @bind insert(added: readonly SavedFile[]) {
    const { oEditor, insertContent } = this._editorStore
    const distance = oEditor ? preparePlaceForTile(oEditor, hasPicture(added)) : ''
    insertContent(distance + added.map(this.attach).join('&nbsp;'), true)
  }

  /** Those whose tile stands in the message already go on in it. False when all of them were there as they are. */
  @bind attachSeries(saved: readonly SavedFile[], insert: Insert = this.insert): boolean {
    const { _editorUiStore } = this._editorStore
    this._editorStore.updateContent()
    const shown = getMediaElementsFromHtml(this._editorStore.oContent).mediaElements.map(({ dataset }) => dataset.url)
    const changed = saved.filter(({ url, file }) => this.urlToFileInput.get(url) !== file)
    this.urlToFileInput = new Map([...this.urlToFileInput, ...saved.map(({ url, file }) => [url, file] as const)])
    for (const { url, file } of changed) _editorUiStore.showSeriesLength(url, file.dicomMetadata?.seriesLength ?? 0)
    const added = saved.filter(({ url }) => !shown.includes(url))
    if (added.length) insert(added)
    return changed.length + added.length > 0
  }

  /** From now on the message may hold the file; answers its tile. */
  @bind attach({ url, file }: SavedFile): string {
    // To those who get it, each tile is a file of its own.
    const id = this.urlToFileInput.has(url) ? crypto.randomUUID() : file.id
    this.urlToFileInput = new Map(this.urlToFileInput).set(url, file)
    const { name, mimeType, hash, thumb, hasPicture = thumb !== null, dicomMetadata, isRecording } = file
    const attachmentType = getAttachmentTypeByMimeType(mimeType)
    return createFileTile(
      {
        ...{ id, url, name, mimeType, attachmentType, dicomMetadata },
        ...{ createThumbnail: hasPicture, thumbnailUrl: thumb?.url, isAudioCreatedInQuorl: isRecording },
        playingTime: getPlayingTime(hash),
      },
      {
        grid: this._editorStore._editorUiStore.cGrid,
        isIosApp: Environment.isIosApp,
        label: translate('content.labels.tile_actions', { name }),
        use24Hours: this._session.userSettingsStore.oUse24HourTime,
      },
    )
  }

  /** Those whose tiles stand in the message. */
  private getAttached(): UrlToFileInput {
    if (!this.urlToFileInput.size) return this.urlToFileInput
    const tiles = getMediaElementsFromHtml(this._editorStore.oContent).mediaElements
    const urls = new Set(tiles.map(({ dataset }) => dataset.url))
    return new Map([...this.urlToFileInput].filter(([url]) => urls.has(url)))
  }

  private getAttachedNames(): string[] {
    this._editorStore.updateContent()
    return Array.from(this.getAttached().values(), ({ name }) => name)
  }

  /** Deletes what neither a message being written nor a queued one uses. What was cut out of a text may come back. */
  @bind @log() async clearTrash() {
    const { db, communicationStore } = this._session
    // What the last run has left uses files too.
    if (!communicationStore.oIsInitialized || communicationStore.hasUnreadQmails) return
    const { files } = db
    const names = await files.getEditorFileNames()
    const drafts = [...open].filter(({ _session }) => _session === this._session)
    const queued = communicationStore.cUnsentQmails.map(({ urlToFileInput }) => urlToFileInput)
    const inputs = [...drafts.map(draft => draft.urlToFileInput), ...queued]
    const used = new Set(inputs.flatMap(files => Array.from(files.values(), ({ id }) => id)))
    const isTrash = (name: string) => {
      const id = name.replace(THUMB_SUFFIX, '')
      return !used.has(id) && !drafts.some(({ saver }) => saver.isSaving(id))
    }
    await Promise.all(names.filter(isTrash).map(name => files.deleteEditorFile(name)))
  }

  @bind @log() revokeUrls(files: UrlToFileInput) {
    for (const [url, { thumb }] of files) {
      URL.revokeObjectURL(url)
      if (thumb) URL.revokeObjectURL(thumb.url)
    }
  }

  override destroy() {
    super.destroy()
    open.delete(this)
    clearInterval(this.cleaning)
    this.questions.end()
    for (const { answer } of this.questions.oUnsaved) answer(false)
  }
}
