import { getAttachmentTypeByMimeType } from 'src/core/media/attachment-type'
import { makeDefaultFileName } from 'src/core/media/default-file-name'
import { BaseStore } from 'src/core/base-store'
import { bind, log } from 'src/core/decorators'
import { Environment } from 'src/core/environment'
import { AttachmentType, THUMB_SUFFIX } from 'src/core/media/file-types'
import { translate } from 'src/core/i18n'
import { readStoredFile, storeEditorFile } from 'src/storage/editor-file'
import { MediaService } from 'src/storage/media-service'
import type { SessionStore } from '../session/session-store'
import { getMediaElementsFromHtml } from './draft-html'
import type { EditorStore } from './editor-store'
import type { FileInput, UrlToFileInput } from './file-input'
import { preparePlaceForTile } from './tile-place'
import { createFileTile } from './tiles/file-tile'

export type AddedFile = {
  blob: Blob
  name: string
  /** For what the content alone doesn't tell: sound without a picture lies in the same containers as film. */
  mimeType?: string
  /** Where it lay in a folder that somebody has added. */
  path?: string
}
/** `url` is how the message names it. */
export type SavedFile = { url: string; file: FileInput }
type SeriesArchive = Omit<FileInput, 'id' | 'size' | 'thumb'> & { archive: Blob; picture: Blob | null }

/** The files of the message being written. Their content is stored at once; the message only names it. */
export class EditorFilesStore extends BaseStore {
  /** Replaced, never changed: a queued message keeps the map that it got. */
  urlToFileInput: UrlToFileInput = new Map()
  /** Files on their way into the message. */
  private readonly saving = new Set<string>()

  constructor(
    readonly _session: SessionStore,
    readonly _editorStore: EditorStore,
  ) {
    super('EditorFiles')
  }

  /** False when one of them could not be attached, which has been reported. */
  @bind @log() async addFiles(files: readonly AddedFile[]): Promise<boolean> {
    const { addLoadingTask, removeLoadingTask, _editorDicomStore } = this._editorStore
    const task = addLoadingTask()
    let complete = true
    try {
      const plain = await _editorDicomStore.takeImages(files)
      for (const group of MediaService.sliceArrayToChunks(plain)) {
        const saved = await Promise.all(group.map(this.save))
        // The message that they were meant for is gone; the next cleaning takes them.
        if (!this._editorStore.oLoadingTasks.has(task)) return false
        const added = saved.filter(file => file !== null)
        if (added.length) this.insert(added)
        if (added.length < group.length) complete = false
      }
    } finally {
      removeLoadingTask(task)
    }
    return complete
  }

  /** What was recorded for the message goes into it, and the recorder closes. */
  @bind @log('blob', 'isAudioCreatedInQuorl') async insertRecorderFile(blob: Blob, isAudioCreatedInQuorl?: boolean) {
    this._editorStore.closeMediaRecorder()
    const mimeType = blob.type.split(';')[0]
    const name = makeDefaultFileName(mimeType)
    await this.addFiles([{ blob, name, mimeType: isAudioCreatedInQuorl ? mimeType : undefined }])
  }

  private insert(added: readonly SavedFile[]) {
    const { oEditor, insertContent } = this._editorStore
    const hasPicture = added.some(({ file }) => file.thumb)
    const distance = oEditor ? preparePlaceForTile(oEditor, hasPicture) : ''
    insertContent(distance + added.map(this.attach).join('&nbsp;'), true)
  }

  /** Keeps a series until the message has it, or `endSaving` tells that it won't. */
  async saveSeries({ archive, picture, ...series }: SeriesArchive): Promise<FileInput> {
    const { files } = this._session.db
    const id = crypto.randomUUID()
    this.saving.add(id)
    const error = (await storeEditorFile(files, id, archive)) || (await this.storePicture(id, picture))
    if (error) {
      this.saving.delete(id)
      await files.deleteEditorFile(id)
      throw new Error(error)
    }
    return { ...series, id, size: archive.size, thumb: picture && { blob: picture, url: URL.createObjectURL(picture) } }
  }
  @bind endSaving(saved: readonly SavedFile[]) {
    for (const { file } of saved) this.saving.delete(file.id)
  }

  /** Those whose tile stands in the message already go on in it. False when all of them were there as they are. */
  @bind attachSeries(saved: readonly SavedFile[]): boolean {
    const { _editorUiStore } = this._editorStore
    this._editorStore.updateContent()
    const shown = getMediaElementsFromHtml(this._editorStore.oContent).mediaElements.map(({ dataset }) => dataset.url)
    const changed = saved.filter(({ url, file }) => this.urlToFileInput.get(url) !== file)
    this.urlToFileInput = new Map([...this.urlToFileInput, ...saved.map(({ url, file }) => [url, file] as const)])
    for (const { url, file } of changed) _editorUiStore.showSeriesLength(url, file.dicomMetadata?.seriesLength ?? 0)
    const added = saved.filter(({ url }) => !shown.includes(url))
    if (added.length) this.insert(added)
    return changed.length + added.length > 0
  }

  @bind private attach({ url, file }: SavedFile): string {
    this.urlToFileInput = new Map(this.urlToFileInput).set(url, file)
    const { id, name, mimeType, thumb, dicomMetadata } = file
    const attachmentType = getAttachmentTypeByMimeType(mimeType)
    const isSound = attachmentType === AttachmentType.Audio && this._session.userSettingsStore.oGenerateThumb
    const createThumbnail = thumb !== null || isSound
    return createFileTile(
      { id, url, name, mimeType, attachmentType, createThumbnail, thumbnailUrl: thumb?.url, dicomMetadata },
      {
        grid: this._editorStore._editorUiStore.cGrid,
        isIosApp: Environment.isIosApp,
        label: translate('content.labels.tile_actions', { name }),
        use24Hours: this._session.userSettingsStore.oUse24HourTime,
      },
    )
  }

  @bind private async save({ blob, name, mimeType: knownType }: AddedFile): Promise<SavedFile | null> {
    const { files } = this._session.db
    const id = crypto.randomUUID()
    this.saving.add(id)
    try {
      const error = await storeEditorFile(files, id, blob)
      if (error) throw new Error(error)
      const stored = await readStoredFile(files, id, blob)
      const mimeType = knownType ?? (await MediaService.getMimeTypeFromBlob(stored))
      const [hash, url] = await Promise.all([MediaService.getContentHash(stored), files.getEditorFileUrl(id)])
      if (!hash || !url) throw new Error(hash ? 'It was not stored' : 'Reading takes too long')
      const picture = await this.createThumbnail(id, mimeType, url)
      const thumb = picture && { blob: picture, url: URL.createObjectURL(picture) }
      return { url, file: { id, name, size: stored.size, mimeType, hash, thumb } }
    } catch (error) {
      console.error('A file could not be attached', error)
      BaseStore.emitError({ message: 'flash.errors.file_not_attached', options: { name } })
      await files.deleteEditorFile(id)
      return null
    } finally {
      this.saving.delete(id)
    }
  }

  /** Stored too: a message that waits for the next start still has it then. */
  private async createThumbnail(id: string, mimeType: string, url: string): Promise<Blob | null> {
    if (!this._session.userSettingsStore.oGenerateThumb) return null
    const picture = await MediaService.getThumbnail(getAttachmentTypeByMimeType(mimeType), url)
    return (await this.storePicture(id, picture)) ? null : picture
  }
  private async storePicture(id: string, picture: Blob | null): Promise<string> {
    return picture ? storeEditorFile(this._session.db.files, id + THUMB_SUFFIX, picture) : ''
  }

  /** Deletes what neither the message being written nor a queued one uses. */
  @bind @log() async clearTrash() {
    const { db, communicationStore } = this._session
    if (!communicationStore.oIsInitialized) return // what the last run has left uses files too
    const { files } = db
    const names = await files.getEditorFileNames()
    const queued = communicationStore.cUnsentQmails.map(({ urlToFileInput }) => urlToFileInput)
    const used = new Set([this.urlToFileInput, ...queued].flatMap(inputs => [...inputs.values()].map(({ id }) => id)))
    const isTrash = (name: string) => {
      const id = name.replace(THUMB_SUFFIX, '')
      return !used.has(id) && !this.saving.has(id)
    }
    await Promise.all(names.filter(isTrash).map(name => files.deleteEditorFile(name)))
  }

  @bind @log() revokeUrls(files: UrlToFileInput) {
    for (const [url, { thumb }] of files) {
      URL.revokeObjectURL(url)
      if (thumb) URL.revokeObjectURL(thumb.url)
    }
  }
}
