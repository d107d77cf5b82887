/*
 * Saves one attachment, or all those of a message, to a place outside the app. Both ways first ask
 * about doubtful files and clean the names; then the mobile app gets a download list, the desktop
 * app writes through a save dialog or desktopApi, and a browser downloads a single file by its
 * URL. A question is a promise whose resolver lies in an observable, so a save stands still until
 * an accept or reject method settles it. Desktop writes run inside whileSaving, which keeps
 * oRunningSaves right even when they fail.
 */
import { actionBound, observable, observableRef } from 'mobx'
import { BaseStore } from 'src/core/base/base-store'
import { bind, log } from 'src/core/base/decorators'
import { describeException, describeSaveFailure } from 'src/core/failures/describe-exception'
import { desktopApi } from 'src/core/desktop/desktop-api'
import { downloadUrl } from 'src/core/addresses/download-url'
import { Environment } from 'src/core/environment/environment'
import { AttachmentType } from 'src/core/media/file-types'
import { FilesApiCommon } from 'src/storage/files-api-common'
import type { FileRecord } from 'src/storage/records'
import type { RootStore } from '../root-store'
import type { SessionStore } from '../session/session-store'
import { isProgramName, makeNamesUnique, toFileName } from './file-names'
import type { MessageViewModel } from './message-view-model'

const MIB = 1024 ** 2
const SAVE_ALL_WARNING_SIZE = 3 * 1024 * MIB
const SAVE_PROGRESS_MIN_SIZE = 100 * MIB
/**
 * Progress moves about once per 100 MiB and not with every chunk, which spares observers a flood
 * of updates.
 */
const SAVE_PROGRESS_STEP = 100 * MIB

type SaveFilePicker = (options: { startIn: string; suggestedName: string }) => Promise<FileSystemFileHandle>

/** The user has closed the dialog. */
const isAbort = (error: unknown) => (error as Error | undefined)?.name === 'AbortError'

/**
 * The name counts as well as the kind: 'Befund.pdf.EXE. ' may be marked as a PDF and still be a
 * program. It is tested as received, before toFileName changes it.
 */
const needsQuestion = ({ attachmentType, name }: Pick<FileRecord, 'attachmentType' | 'name'>) =>
  attachmentType === AttachmentType.Unknown || isProgramName(name)

/** Copies received and sent files to where the user wants them. */
export class ChatFileSave extends BaseStore {
  /** Answers whether a file of unknown kind, or a program, is saved. */
  @observableRef accessor oUnknownFileWarnResolver: ((save: boolean) => void) | null = null
  /**
   * Holds one question at a time, so callers have to wait for an answer before they ask the next.
   */
  @observableRef accessor oOverwriteFile: { name: string; resolve(overwrite: boolean): void } | null = null
  /**
   * Stays null for files under 100 MiB. The name is that of the chosen target, which may differ
   * from the attachment's.
   */
  @observableRef accessor oFileSaveProgress: { name: string; percentage: number } | null = null
  /** In the desktop app, the end of which would break them off. */
  @observable accessor oRunningSaves = 0

  constructor(
    readonly _root: RootStore,
    readonly _session: SessionStore,
  ) {
    super('ChatFileSave')
  }

  private get files() {
    return this._session.db.files
  }

  @bind @log('file') async saveFile(file: FileRecord): Promise<void> {
    const { dir, hash, type: mimeType } = file
    if (needsQuestion(file) && !(await this.continueWithUnknownFile())) return
    const fileName = toFileName(file.name)
    // The instanceof check also narrows the type, which makes downloadFiles callable.
    if (Environment.isMobileApp && this.files instanceof FilesApiCommon) {
      return this.files.downloadFiles([{ fileName, mimeType, dir, hash }])
    }
    const url = await this.files.getFileUrl(dir, hash)
    if (!url) return BaseStore.emitError(describeSaveFailure(fileName, 'It is gone'))
    if (Environment.isDesktopApp) {
      // The dialog gets the cleaned name, not the one in the record.
      return this.whileSaving(() => this.saveFileDesktop({ ...file, name: fileName }, url))
    }
    downloadUrl(url, fileName)
  }

  @bind @log('message') async saveAllFiles(message: MessageViewModel): Promise<void> {
    const models = [...message.oFilesMap.values()]
    if (!models.length) return
    if (models.some(({ data }) => needsQuestion(data)) && !(await this.continueWithUnknownFile())) return
    // Absent files get names too, so that names[i] belongs to models[i]. If an absent 'a.pdf'
    // comes first, the present one is saved as 'a (2).pdf'.
    const names = makeNamesUnique(models.map(({ data }) => toFileName(data.name)))
    // flatMap drops absent files while i still counts all models; filtering first would shift the
    // names.
    const files = models.flatMap(({ data, oDir }, i) =>
      oDir ? [{ id: data.id, dir: oDir, hash: data.hash, mimeType: data.type, size: data.size, name: names[i] }] : [],
    )
    const absent = models.flatMap(({ oDir }, i) => (oDir ? [] : names[i]))
    if (absent.length) {
      BaseStore.emitError({ message: 'flash.errors.files_not_here', options: { names: absent.join(', ') } })
    }
    if (!files.length) return
    if (Environment.isMobileApp && this.files instanceof FilesApiCommon) {
      return this.files.downloadFiles(
        files.map(({ name, mimeType, dir, hash }) => ({ fileName: name, mimeType, dir, hash })),
      )
    }
    if (!Environment.isDesktopApp) return

    // Keyed by name, which works only because the names are unique by now; equal keys would
    // swallow an id.
    const prepared = await desktopApi.files.preSaveAllFiles(Object.fromEntries(files.map(({ name, id }) => [name, id])))
    if (!prepared || prepared.canceled || !prepared.savePath) return
    if (prepared.error) return BaseStore.emitError(describeException(prepared.error))
    const kept = new Set<string>()
    // One after the other, because there is a single slot for the question. Ids that match no file
    // are passed over.
    for (const id of prepared.existingFileIds) {
      const file = files.find(entry => entry.id === id)
      if (file && !(await this.askToOverwrite(file.name))) kept.add(id)
    }
    // Two files of 1.5 GiB reach the limit exactly and count as large.
    const isLarge = files.reduce((sum, { size }) => sum + size, 0) >= SAVE_ALL_WARNING_SIZE
    if (isLarge) BaseStore.emitInfo({ message: 'flash.messages.saving_file_could_take_time' })
    const { userId } = this._session
    const wanted = files.filter(({ id }) => !kept.has(id)).map(({ dir, hash, name }) => ({ userId, dir, hash, name }))
    const { savePath } = prepared
    const errors = await this.whileSaving(() => desktopApi.files.saveAllFiles(savePath, wanted))
    // A fault is matched by name, colon and space, so 'a' doesn't claim 'a.pdf: ENOSPC'. What
    // matches no file is described without one.
    const entries = errors.map(error => {
      const file = files.find(({ name }) => error.startsWith(`${name}: `))
      return file ? describeSaveFailure(file.name, error) : describeException(new Error(error))
    })
    // The entries are separate objects, so a Set would keep them all; their JSON as key lets equal
    // ones fall together.
    const told = new Map(entries.map(entry => [JSON.stringify(entry), entry])) // a full disk stops them all
    for (const entry of told.values()) BaseStore.emitError(entry)
    if (isLarge && !errors.length && !absent.length) BaseStore.emitInfo({ message: 'flash.messages.saving_completed' })
  }

  private async whileSaving<T>(work: () => Promise<T>): Promise<T> {
    this.countSaves(1)
    try {
      // The await matters: a bare return would run the finally block, and lower the count, while
      // the work still goes on.
      return await work()
    } finally {
      this.countSaves(-1)
    }
  }
  /**
   * A number and not a flag, since saves may overlap: the end of one must not hide another.
   */
  @actionBound private countSaves(more: number) {
    this.oRunningSaves += more
  }

  /** Through the save dialog of the desktop's window. A file that breaks off is not left behind as if it were whole. */
  @bind @log('file', 'url') async saveFileDesktop(
    { name, size }: Pick<FileRecord, 'name' | 'size'>,
    url: string,
  ): Promise<void> {
    // Null until there is something to abort; a closed dialog or a failed fetch leaves it so.
    let stream: FileSystemWritableFileStream | null = null
    try {
      const { showSaveFilePicker } = window as unknown as { showSaveFilePicker: SaveFilePicker }
      // Comes before the fetch, so closing the dialog costs no read, and the picker opens while
      // the user's click still counts.
      const target = await showSaveFilePicker({ startIn: 'downloads', suggestedName: name })
      const { ok, body } = await fetch(url)
      if (!ok || !body) throw new Error(`${name} can't be read`)
      const writable = await target.createWritable()
      stream = writable
      const source = size < SAVE_PROGRESS_MIN_SIZE ? body : body.pipeThrough(this.countBytes(target.name, size))
      // On success pipeTo closes the writable, which is what puts the content in place. With
      // preventAbort a broken source leaves the abort to the catch block.
      await source.pipeTo(writable, { preventAbort: true })
    } catch (error) {
      // Aborting may fail in its turn; that is swallowed so that the first error still reaches the
      // user.
      await stream?.abort().catch(() => undefined)
      if (!isAbort(error)) BaseStore.emitError(describeSaveFailure(name, error))
    } finally {
      this.setFileSaveProgress(null)
    }
  }

  private countBytes(name: string, size: number): TransformStream<Uint8Array<ArrayBuffer>, Uint8Array<ArrayBuffer>> {
    let count = 0
    const show = (percentage: number) => this.setFileSaveProgress({ name, percentage })
    show(0)
    return new TransformStream({
      transform: (chunk, controller) => {
        count += chunk.byteLength
        // True when this chunk crossed a multiple of 100 MiB. With chunks of 64 MiB the count 64
        // leaves 64, not less than the chunk, but 128 leaves 28, so it shows.
        if (count % SAVE_PROGRESS_STEP < chunk.byteLength) show((count / size) * 100)
        controller.enqueue(chunk)
      },
      // The last step usually falls short: for 250 MiB it stands at 80.
      flush: () => show(100),
    })
  }

  /**
   * Stays pending until accept or reject is called, and never rejects by itself.
   */
  @bind @log() continueWithUnknownFile(): Promise<boolean> {
    return new Promise(resolve => this.setUnknownFileWarnResolver(resolve))
  }
  private answerUnknownFile(save: boolean) {
    this.oUnknownFileWarnResolver?.(save)
    this.setUnknownFileWarnResolver(null)
  }
  @bind @log() acceptUnknownFileWarn() {
    this.answerUnknownFile(true)
  }
  @bind @log() rejectUnknownFileWarn() {
    this.answerUnknownFile(false)
  }

  private askToOverwrite(name: string): Promise<boolean> {
    return new Promise(resolve => this.setOverwriteFile({ name, resolve }))
  }
  /**
   * The slot is emptied before the promise resolves, so the loop in saveAllFiles finds it free for
   * the next name.
   */
  private answerOverwrite(overwrite: boolean) {
    const question = this.oOverwriteFile
    this.setOverwriteFile(null)
    question?.resolve(overwrite)
  }
  @bind @log() acceptOverwriteFile() {
    this.answerOverwrite(true)
  }
  @bind @log() rejectOverwriteFile() {
    this.answerOverwrite(false)
  }

  @actionBound @log() setUnknownFileWarnResolver(value: ChatFileSave['oUnknownFileWarnResolver']) {
    this.oUnknownFileWarnResolver = value
  }
  @actionBound @log() setOverwriteFile(value: ChatFileSave['oOverwriteFile']) {
    this.oOverwriteFile = value
  }
  /**
   * An action, as it is called after awaits and from within the stream, where a bare assignment
   * would change observed state outside of one.
   */
  @actionBound @log() setFileSaveProgress(value: ChatFileSave['oFileSaveProgress']) {
    this.oFileSaveProgress = value
  }
}
