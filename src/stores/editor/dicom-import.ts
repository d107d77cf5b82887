import { BaseStore, makeTraceId } from 'src/core/base/base-store'
import { bind, log } from 'src/core/base/decorators'
import { Environment } from 'src/core/environment/environment'
import { KeyedQueue } from 'src/core/concurrency/keyed-queue'
import { DICOM_ZIP_MIME } from 'src/core/media/file-types'
import { getArchiveName } from 'src/imaging/files/archive-names'
import { type FoundImages, readImages } from 'src/imaging/files/read-images'
import { choosePatient, describeSeries, groupSeries, type Series, type SeriesImage } from 'src/imaging/files/series'
import { composeSeriesArchive } from 'src/imaging/files/series-archive'
import { getPatientKey, getSeriesKey } from 'src/imaging/files/series-key'
import { drawSeries } from 'src/imaging/pixels/series-picture'
import { mergeSha256Hashes } from 'src/storage/media/digests'
import { receivedFiles } from 'src/storage/received-files'
import { ZipService } from 'src/storage/zip-service'
import type { SessionStore } from '../session/session-store'
import type { EditorDicomStore } from './editor-dicom-store'
import type { AddedFile, Insert, SavedFile } from './editor-files-store'
import type { EditorStore } from './editor-store'
import type { FileInput } from './file-input'
import { reportFiles, reportLeftOut } from './image-reports'
import { type AddedSource, openArchive, openSources } from './image-sources'
import { getDraftPatients } from './series-tiles'

type Found = FoundImages<AddedSource>
type IsOver = () => boolean
type OnProgress = (part: number) => void
/** Apps copy the images into a file of their own when all are read; a browser has done so by then. */
const READING_SHARE = Environment.isWeb ? 1 : 0.5

type Run = { isOver: IsOver; cancel: () => void }

/** Turns files into series of one patient, each with a tile of its own. A series comes whole or not at all. */
export class DicomImport {
  readonly _id = makeTraceId('DicomImport')
  /** The images of the series in the message; those of a message that was given back are read again. */
  private readonly known = new WeakMap<FileInput, Series>()
  /** One after the other: the next one may bring more images of the same series, or of somebody else. */
  private readonly queue = new KeyedQueue()
  private readonly running = new Set<Run>()

  constructor(
    private readonly session: Pick<SessionStore, 'db' | 'destroyed' | 'userSettingsStore'>,
    private readonly editor: EditorStore,
    private readonly store: EditorDicomStore,
  ) {}

  /** Nobody has to wait for a disc that can hardly be read. */
  @bind @log() cancel() {
    for (const run of this.running) run.cancel()
    this.store.oPatientQuestion?.answer(null)
  }

  destroy() {
    this.cancel()
  }

  /** Gives back what is to be attached as it is. */
  @bind @log() async add(files: readonly AddedFile[], insert?: Insert): Promise<readonly AddedFile[]> {
    const { addLoadingTask, removeLoadingTask } = this.editor
    const task = addLoadingTask()
    let isCancelled = false
    let cancel = () => {}
    const cancelled = new Promise<readonly AddedFile[]>(resolve => {
      cancel = () => {
        isCancelled = true
        resolve([])
      }
    })
    const run: Run = { cancel, isOver: () => isCancelled || !this.editor.oLoadingTasks.has(task) }
    this.running.add(run)
    try {
      return await this.queue.run('', () => Promise.race([this.read(files, run.isOver, insert), cancelled]))
    } finally {
      this.running.delete(run)
      this.store.setProgress(null)
      removeLoadingTask(task)
    }
  }

  private async read(files: readonly AddedFile[], isOver: IsOver, insert?: Insert): Promise<readonly AddedFile[]> {
    const { setProgress } = this.store
    const onProgress = (part: number) => isOver() || setProgress(part)
    onProgress(0)
    const { sources, plain, close } = await openSources(files, !this.session.userSettingsStore.oNotProcessZipFiles)
    let found: Found | undefined
    try {
      found = await readImages(sources, { onProgress: part => onProgress(part * READING_SHARE), isOver })
      if (isOver()) return []
      setProgress(null)
      reportFiles(found)
      const taken = await this.attach(found, onProgress, isOver, insert)
      if (isOver()) return []
      const { images, broken, missing } = found
      if (broken.length || missing.length || images.some(({ info }) => !taken.has(getSeriesKey(info))))
        this.store.hasLeftOut = true
      const { isUnattended } = this.store
      const rest = isUnattended ? await packRest(found) : []
      return [...plain, ...(await listOthers(found, taken.size > 0, isUnattended)), ...rest]
    } catch (error) {
      if (isOver()) return []
      throw error
    } finally {
      await close()
      // Of series that are not in the message.
      await receivedFiles.discard(found?.storedIn ?? [])
    }
  }

  /** Answers which series are in the message. */
  private async attach(
    { images, incomplete }: Found,
    onProgress: OnProgress,
    isOver: IsOver,
    insert?: Insert,
  ): Promise<Set<string>> {
    const whole = images.filter(({ info }) => !incomplete.has(getSeriesKey(info)))
    const patientId = await this.findPatient(whole)
    if (patientId === null || isOver()) return new Set()
    const { attachSeries, endSaving } = this.editor._editorFilesStore
    const saved: SavedFile[] = []
    try {
      const groups = groupSeries(whole.filter(({ info }) => getPatientKey(info) === patientId))
      for (const [key, added] of groups) {
        onProgress(READING_SHARE + ((1 - READING_SHARE) * saved.length) / groups.size)
        const file = await this.save(key, added, images)
        if (isOver()) return new Set()
        if (file) saved.push({ url: key, file })
      }
      const isNew = attachSeries(saved, insert)
      if (saved.length && !isNew) BaseStore.emitInfo({ flash: true, message: 'flash.errors.images_already_attached' })
      return new Set(saved.map(({ url }) => url))
    } finally {
      endSaving(saved)
    }
  }

  /** Null when it is nobody whom the message can be about. */
  private async findPatient(images: readonly SeriesImage[]): Promise<string | null> {
    if (!images.length) return null
    this.editor.updateContent()
    const patients = new Map(images.map(({ info }) => [getPatientKey(info), info]))
    const [current = null] = getDraftPatients(this.editor.oContent)
    const choice = choosePatient(current, [...patients.keys()])
    if (!choice) BaseStore.emitWarning({ flash: true, message: 'flash.errors.only_one_patient_allowed' })
    if (!choice) return null
    if ('patientId' in choice) {
      if (choice.areOthersIgnored)
        BaseStore.emitWarning({ flash: true, message: 'flash.errors.other_patients_ignored' })
      return choice.patientId
    }
    const candidates = choice.candidates.map(id => {
      const { patientName: name, patientBirthDate: birthDate, patientSex: sex } = patients.get(id)!
      return { id, name, birthDate, sex }
    })
    const answer = await new Promise<string | null>(resolve =>
      this.store.setPatientQuestion({ patients: candidates, answer: resolve }),
    )
    this.store.setPatientQuestion(null)
    return answer
  }

  /** With the images that the message has of it already. Null when it can't be stored, which is reported. */
  private async save(key: string, added: Series, study: readonly SeriesImage[]): Promise<FileInput | null> {
    const { userSettingsStore } = this.session
    const before = this.editor._editorFilesStore.urlToFileInput.get(key)
    const name = getArchiveName(added)
    try {
      const series = before ? groupSeries(added, new Map([[key, await this.getImages(before)]])).get(key)! : added
      const hash = await mergeSha256Hashes(series.map(image => image.hash))
      if (before?.hash === hash) return before
      const { studyId } = series[0].info
      const modalities = study.filter(({ info }) => info.studyId === studyId).map(({ info }) => info.modality)
      const file = await this.editor._editorFilesStore.saveSeries({
        archive: composeSeriesArchive(series, modalities, userSettingsStore.oUse24HourTime),
        picture: await drawSeries(series, userSettingsStore.oUse24HourTime),
        ...{ name, hash, mimeType: DICOM_ZIP_MIME, dicomMetadata: describeSeries(series) },
      })
      this.known.set(file, series)
      return file
    } catch (error) {
      console.error('A series was not stored', error)
      if (!this.session.destroyed)
        BaseStore.emitError({ flash: true, message: 'flash.errors.file_not_attached', options: { name } })
      return null
    }
  }

  private async getImages(file: FileInput): Promise<Series> {
    const known = this.known.get(file)
    if (known) return known
    const blob = await this.session.db.files.getEditorFile(file.id)
    const archive = blob && (await openArchive({ blob, name: file.name }))
    if (!archive) throw new Error(`The images of ${file.name} are gone`)
    try {
      const { images, broken } = await readImages(archive.sources, { onProgress: () => undefined, isOver: () => false })
      if (broken.length) throw new Error(`${broken[0].path}: ${broken[0].reason}`)
      return images
    } finally {
      await archive.close()
    }
  }
}

/** What else lies in an archive, such as a letter or a viewer: one file as it is, several in an archive of their own. */
async function packRest({ others }: Found): Promise<AddedFile[]> {
  const inside = others.filter(({ file }) => !file)
  if (!inside.length) return []
  const [{ path, open }] = inside
  const [archive] = path.split('/')
  if (inside.length === 1) return [{ name: path.split('/').at(-1)!, blob: await open() }]
  const writer = await ZipService.createWriter()
  for (const { path, open } of inside)
    await ZipService.addToWriter(writer, { name: path.slice(archive.length + 1), blob: await open() })
  return [{ name: `${archive.replace(/\.zip$/i, '')}_files.zip`, blob: await ZipService.closeWriter(writer) }]
}

/**
 * Files that somebody has chosen by themselves, and the reports that came in a folder or an archive with the images. Nobody
 * knows whose reports those of a disc with several patients are: they stay out. What stays out is named.
 */
async function listOthers(
  { images, others, documents }: Found,
  withDocuments: boolean,
  withRest: boolean,
): Promise<AddedFile[]> {
  const found = [...others, ...documents].flatMap(({ file }) => file ?? [])
  const patients = new Set(images.map(({ info }) => getPatientKey(info)))
  const inside = withDocuments ? documents.filter(({ file }) => !file) : []
  const taken = patients.size > 1 ? [] : inside
  if (withDocuments) reportLeftOut(taken.length ? [] : inside, withRest ? [] : others.filter(({ file }) => !file))
  const opened = taken.map(async ({ path, open }) => ({ name: path.split('/').at(-1)!, blob: await open() }))
  return [...found, ...(await Promise.all(opened))]
}
