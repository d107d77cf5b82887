import { actionBound, computed, observable, observableRef } from 'mobx'
import { BaseStore } from 'src/core/base/base-store'
import { bind, log } from 'src/core/base/decorators'
import { FetchedPart } from 'src/core/loading/fetched-part'
import type { SessionStore } from '../session/session-store'
import type { EditorStore } from './editor-store'
import type { AddedFile, Insert } from './editor-files-store'
import { mayHoldImages } from './image-files'
import { getFactsFontSize } from './tiles/series-facts'

/** `birthDate` is a local midnight. */
export type SelectablePatient = { id: string; name?: string; birthDate?: number; sex?: string }
export type PatientQuestion = { patients: readonly SelectablePatient[]; answer: (id: string | null) => void }

/** Series of medical images in the message being written. What reads them is fetched with the first ones. */
export class EditorDicomStore extends BaseStore {
  /** How much of the images is read, from 0 to 1; null while none are. */
  @observable accessor oProgress: number | null = null
  /** A message is about one patient: somebody has to say which. */
  @observableRef accessor oPatientQuestion: PatientQuestion | null = null

  /** Nobody sees what is left out: other files of an archive come along, and `hasLeftOut` tells of lacking images. */
  isUnattended = false
  hasLeftOut = false

  readonly import = new FetchedPart(async () => {
    const { DicomImport } = await import('./dicom-import')
    return new DicomImport(this._session, this._editorStore, this)
  })

  constructor(
    private readonly _session: SessionStore,
    private readonly _editorStore: EditorStore,
  ) {
    super('EditorDicom')
  }

  /** Size of the text over a series' tile in pixels, 0 for none. */
  @computed get cThumbMetadataPreviewFontSize(): number {
    const { oChatGridLayout, oChatGridSize } = this._session.userSettingsStore
    return getFactsFontSize(oChatGridLayout, oChatGridSize)
  }

  /** Attaches the images among the files as series, and gives back all others. */
  @bind @log() async takeImages(files: readonly AddedFile[], insert?: Insert): Promise<readonly AddedFile[]> {
    const isWanted = await mayHoldImages(files, !this._session.userSettingsStore.oNotProcessZipFiles)
    return isWanted ? (await this.import.use()).add(files, insert) : files
  }

  /** Ends what is being read; nothing of it gets into the message. */
  @bind @log() cancel() {
    this.import.oPart?.cancel()
  }

  @actionBound setProgress(progress: number | null) {
    this.oProgress = progress
  }
  @actionBound setPatientQuestion(question: PatientQuestion | null) {
    this.oPatientQuestion = question
  }

  @bind override destroy() {
    super.destroy()
    this.import.close()
  }
}
