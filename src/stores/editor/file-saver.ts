import { observableRef, runInAction } from 'mobx'
import { bind } from 'src/core/base/decorators'
import { Environment } from 'src/core/environment/environment'
import { getAttachmentTypeByMimeType } from 'src/core/media/attachment-type'
import { AttachmentType, FILE_CHUNK_SIZE, THUMB_SUFFIX } from 'src/core/media/file-types'
import { stayAwake } from 'src/core/plugins/keep-awake'
import { isTextPreviewMime } from 'src/core/media/text-preview'
import { copyToEditorFile, readStoredFile, storeEditorFile } from 'src/storage/editor-file'
import type { OnProgress } from 'src/storage/files-api'
import { readPlayingTime } from 'src/storage/media/playing-times'
import { preparePicture } from 'src/storage/media/prepared-picture'
import { MediaService } from 'src/storage/media-service'
import type { PreparedPicture } from 'src/workers/picture-work'
import { getTodayFilesDirName } from '../communication/qmail-contents'
import type { SessionStore } from '../session/session-store'
import type { AddedFile, SavedFile } from './editor-files-store'
import type { FileInput } from './file-input'

type FileFacts = Omit<AddedFile, 'blob'> & { mimeType: string }
export type TypedFile = FileFacts & { blob: Blob }
/** `url` is one that the page can read piece by piece. */
export type DeviceFile = FileFacts & { url: string; size: number }
type Store = (id: string) => Promise<{ hash: string | null; size: number; picture: PreparedPicture | null }>
/** `keepsSize`: what stands in a message already is taken as it is. */
export type SavingWish = { hasPicture: boolean; keepsSize: boolean }
export type SeriesArchive = Omit<FileInput, 'id' | 'size' | 'thumb'> & { archive: Blob; picture: Blob | null }

/** Stores what goes into a message: contents, their names, and their pictures. */
export class FileSaver {
  /** Of a large file, in per cent. Of several at once it follows one after the other. */
  @observableRef accessor oFileWriteProgress: { id: string; name: string; progress: number } | null = null
  /** What is on its way into the message. */
  private readonly saving = new Set<string>()

  constructor(private readonly session: SessionStore) {}

  isSaving = (id: string): boolean => this.saving.has(id)

  /** The message has them, or never will. */
  @bind end(saved: readonly SavedFile[]) {
    for (const { file } of saved) this.saving.delete(file.id)
  }

  /** Null when it could not be stored. */
  save(file: TypedFile, wish: SavingWish): Promise<SavedFile | null> {
    const { files } = this.session.db
    const { blob, name, mimeType } = file
    return this.keep(file, wish, async id => {
      const isPicture = getAttachmentTypeByMimeType(mimeType) === AttachmentType.Image
      const picture = isPicture ? await this.preparePicture(blob, mimeType, wish) : null
      const content = picture?.scaled ?? blob
      await this.write(id, name, content.size, async tell => {
        const error = await storeEditorFile(files, id, content, tell)
        if (error) throw new Error(error)
      })
      const stored = await readStoredFile(files, id, content)
      const hash = picture?.hash ?? files.getEditorFileHash?.(id) ?? (await MediaService.getContentHash(stored))
      return { hash, size: stored.size, picture }
    })
  }

  /** The same for what is too large to come into memory. */
  saveFromDevice(file: DeviceFile, wish: SavingWish): Promise<SavedFile | null> {
    return this.keep(file, wish, async id => {
      const { name, size } = file
      const hash = await this.write(id, name, size, tell => copyToEditorFile(this.session.db.files, id, file, tell))
      return { hash, size, picture: null }
    })
  }

  /** `store` brings the content to the given place. */
  private async keep(file: FileFacts, wish: SavingWish, store: Store): Promise<SavedFile | null> {
    const { id = crypto.randomUUID(), name, mimeType, isRecording } = file
    this.saving.add(id)
    try {
      const { hash, size, picture } = await store(id)
      const url = await this.session.db.files.getEditorFileUrl(id)
      if (!hash || !url) throw new Error(hash ? 'It was not stored' : 'Reading takes too long')
      const type = getAttachmentTypeByMimeType(mimeType)
      const isDrawn = wish.hasPicture && type !== AttachmentType.Image
      const drawn = isDrawn ? await this.createThumbnail(mimeType, url) : picture?.thumbnail
      const thumbnail = drawn && !(await this.storePicture(id, drawn)) ? drawn : null
      const thumb = thumbnail && { blob: thumbnail, url: URL.createObjectURL(thumbnail) }
      const isSound = type === AttachmentType.Audio
      if (wish.hasPicture && (isSound || type === AttachmentType.Video)) await readPlayingTime(hash, url)
      const hasPicture = wish.hasPicture && Boolean(thumb || picture || isSound)
      const expectedFilePath = await this.getExpectedFilePath(hash)
      return { url, file: { id, name, size, mimeType, hash, thumb, hasPicture, isRecording, expectedFilePath } }
    } catch (error) {
      console.error('A file could not be attached', error)
      await this.remove(id)
      return null
    }
  }

  /** Keeps a series until the message has it, or `end` tells that it won't. */
  @bind async saveSeries({ archive, picture, ...series }: SeriesArchive): Promise<FileInput> {
    const id = crypto.randomUUID()
    this.saving.add(id)
    try {
      const { files } = this.session.db
      await this.write(id, series.name, archive.size, async tell => {
        const error = (await storeEditorFile(files, id, archive, tell)) || (await this.storePicture(id, picture))
        if (error) throw new Error(error)
      })
      const thumb = picture && { blob: picture, url: URL.createObjectURL(picture) }
      return { ...series, id, size: archive.size, thumb, expectedFilePath: await this.getExpectedFilePath(series.hash) }
    } catch (error) {
      await this.remove(id)
      throw error
    }
  }

  private async remove(id: string) {
    await Promise.all([id, id + THUMB_SUFFIX].map(name => this.session.db.files.deleteEditorFile(name)))
    this.saving.delete(id)
  }

  /** Who attaches a large file sees how far it is. */
  private async write<T>(id: string, name: string, size: number, work: (tell: OnProgress) => Promise<T>): Promise<T> {
    const tell = (written: number) => {
      const shown = this.oFileWriteProgress
      const progress = Math.min(100, Math.round((written / size) * 100))
      if (size <= FILE_CHUNK_SIZE || (shown && (shown.id !== id || shown.progress === progress))) return
      runInAction(() => (this.oFileWriteProgress = { id, name, progress }))
    }
    tell(0)
    try {
      return await stayAwake(() => work(tell))
    } finally {
      if (this.oFileWriteProgress?.id === id) runInAction(() => (this.oFileWriteProgress = null))
    }
  }

  /** Where its content lies, or will lie when the message is sent. Browsers have no such places. */
  @bind async getExpectedFilePath(hash: string): Promise<string | undefined> {
    if (Environment.isWeb) return undefined
    const { File, files } = this.session.db
    const dir = await File.read.dirByHash(hash)
    return (
      (dir ? await files.getFilePath(dir, hash) : undefined) ??
      (await files.getExpectedFilePath(getTodayFilesDirName(), hash))
    )
  }

  /** Drawn once for the composer and for everybody who gets the file. */
  private preparePicture(
    blob: Blob,
    type: string,
    { hasPicture, keepsSize }: SavingWish,
  ): Promise<PreparedPicture | null> {
    const { oSendImagesInOriginalResolution } = this.session.userSettingsStore
    return preparePicture(blob, {
      type,
      keepsSize: keepsSize || oSendImagesInOriginalResolution,
      hasThumbnail: hasPicture,
    })
  }

  private createThumbnail(mimeType: string, url: string): Promise<Blob | null> | null {
    const type = getAttachmentTypeByMimeType(mimeType)
    const isDrawn = type !== AttachmentType.Text || isTextPreviewMime(mimeType)
    return isDrawn ? MediaService.getThumbnail(type, url) : null
  }

  /** A message that waits for the next start still has it then. */
  private async storePicture(id: string, picture: Blob | null): Promise<string> {
    return picture ? storeEditorFile(this.session.db.files, id + THUMB_SUFFIX, picture) : ''
  }
}
