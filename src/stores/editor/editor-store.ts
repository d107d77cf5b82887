import { actionBound, computed, observable, observableRef } from 'mobx'
import { BaseStore } from 'src/core/base-store'
import { bind, log } from 'src/core/decorators'
import { downloadUrl } from 'src/core/download-url'
import { Environment } from 'src/core/environment'
import { GridLayout, GridSize, PDF_MIME } from 'src/core/media/file-types'
import { FilesApiCommon } from 'src/storage/files-api-common'
import type { RootStore } from '../root-store'
import type { SessionStore } from '../session/session-store'
import { getDraftText, isEmptyLine, parseHtml } from './draft-html'
import { createPdf, getDocumentName, prepareForPdf } from './draft-pdf'
import { type AddedFile, EditorFilesStore } from './editor-files-store'
import { EditorLinksStore } from './editor-links-store'
import { EditorUIStore } from './editor-ui-store'
import type { UrlToFileInput } from './file-input'
import { convertFontSizesToPt } from './font-sizes'
import type { WritingField } from './writing-field'

/** Small tiles have no room for a text that can be read. */
const THUMB_METADATA_FONT_SIZES: Readonly<Record<GridLayout, Record<GridSize, number>>> = {
  [GridLayout.Square]: { [GridSize.Large]: 14, [GridSize.Medium]: 10, [GridSize.Small]: 8 },
  [GridLayout.Landscape]: { [GridSize.Large]: 16, [GridSize.Medium]: 9, [GridSize.Small]: 0 },
  [GridLayout.Portrait]: { [GridSize.Large]: 14, [GridSize.Medium]: 10, [GridSize.Small]: 0 },
}

/** The message being written: its text and its files. */
export class EditorStore extends BaseStore {
  readonly _editorFilesStore: EditorFilesStore
  /** Series of medical images can't be attached as such yet. */
  readonly _editorDicomStore: {
    /** Attaches the images among the files as series, and gives back all others. */
    takeImages(files: readonly AddedFile[]): Promise<readonly AddedFile[]>
    getEstimatedTotalSeriesSize(): number
    /** Packs the series that the HTML names, from what is stored of them, each into one archive. */
    createZips(html: string): Promise<UrlToFileInput>
    /** Size of the text over a series' tile in pixels, 0 for none. */
    readonly cThumbMetadataPreviewFontSize: number
  }
  readonly _editorUiStore: EditorUIStore
  readonly _editorLinksStore: EditorLinksStore

  @observable accessor oContent = ''
  /** The field on the page, when there is one; the content lives without it too. */
  @observableRef accessor oEditor: WritingField | null = null
  /** Answers the question whether the composer may be cleared. */
  @observableRef accessor oResetWarningCb: ((answer: boolean) => void) | null = null
  @observableRef accessor oLoadingTasks: ReadonlySet<string> = new Set()

  constructor(
    readonly _root: RootStore,
    readonly _session: SessionStore,
  ) {
    super('Editor')
    this._editorFilesStore = new EditorFilesStore(_session, this)
    this._editorDicomStore = {
      takeImages: async files => files,
      getEstimatedTotalSeriesSize: () => 0,
      createZips: async () => new Map(),
      get cThumbMetadataPreviewFontSize() {
        const { oChatGridLayout, oChatGridSize } = _session.userSettingsStore
        return THUMB_METADATA_FONT_SIZES[oChatGridLayout][oChatGridSize]
      },
    }
    this._editorUiStore = new EditorUIStore(_session, this)
    this._editorLinksStore = new EditorLinksStore(_session, this)
  }

  @computed get cIsEmpty(): boolean {
    return !this.oContent || isEmptyLine(parseHtml(this.oContent))
  }
  @computed get cHasLoadingTasks(): boolean {
    return this.oLoadingTasks.size > 0
  }

  isContentValid(): boolean {
    return getDraftText(this.oContent).length <= this._root.settingsStore.oGeneralSettings.maxCharactersCount
  }

  /** The field appears on the page, or leaves it. */
  @actionBound @log() setEditor(editor: WritingField | null) {
    if (!editor) this.updateContent()
    this.oEditor = editor
    this.showContent()
  }

  /** Takes over what stands in the field. */
  @actionBound @log() updateContent() {
    if (this.oEditor) this.oContent = convertFontSizesToPt(this.oEditor.getHtml())
  }

  /** At the caret, or at the end while there is no field. */
  @actionBound @log() insertContent(html: string, addBlank = false) {
    const added = convertFontSizesToPt(html) + (addBlank ? '&nbsp;' : '')
    if (this.oEditor) this.oEditor.insertHtml(added)
    else this.oContent += added
    this.updateContent()
  }

  /** `keepFiles`: they belong to a queued message now. */
  @actionBound @log('keepFiles') reset(keepFiles = false) {
    const files = this._editorFilesStore.urlToFileInput
    this.restore('', new Map())
    if (keepFiles) return
    this._editorFilesStore.revokeUrls(files)
    this._editorFilesStore.clearTrash().catch(error => console.error('Files of the composer remain', error))
  }

  /** Puts a message back as it was when it was taken for sending. */
  @actionBound @log() restore(content: string, files: UrlToFileInput) {
    this._editorFilesStore.urlToFileInput = files
    this._editorUiStore.reset()
    this.oLoadingTasks = new Set()
    this._editorFilesStore.questions.end()
    this.oContent = content
    this.showContent()
  }

  /** Asks before it clears what somebody has written. */
  @bind @log() async resetWithWarn(): Promise<boolean> {
    this.oResetWarningCb?.(false)
    const answer = await new Promise<boolean>(this.setResetWarningCb)
    this.setResetWarningCb(null)
    if (answer) this.reset()
    return answer
  }

  /** Saves what is written as a document that is called after the addressee and the day. */
  @bind @log() async handleDownloadEditorPdf(): Promise<void> {
    this.updateContent()
    const { communicationStore, db, selectionStore, userSettingsStore } = this._session
    const name = getDocumentName(selectionStore.cActiveContact, userSettingsStore.oLastNameIsFirst)
    const task = this.addLoadingTask()
    try {
      const { urlToFileInput } = this._editorFilesStore
      const pdf = await createPdf(
        await prepareForPdf(this.oContent, urlToFileInput, communicationStore.cGridResolution),
      )
      if (Environment.isMobileApp && db.files instanceof FilesApiCommon)
        await db.files.downloadBlob(name, PDF_MIME, pdf)
      else downloadUrl(URL.createObjectURL(pdf), name)
    } finally {
      this.removeLoadingTask(task)
    }
  }

  @actionBound addLoadingTask(): string {
    const id = crypto.randomUUID()
    this.oLoadingTasks = new Set(this.oLoadingTasks).add(id)
    return id
  }
  @actionBound removeLoadingTask(id: string) {
    this.oLoadingTasks = new Set([...this.oLoadingTasks].filter(task => task !== id))
  }
  @actionBound @log() setResetWarningCb(value: ((answer: boolean) => void) | null) {
    this.oResetWarningCb = value
  }

  override destroy() {
    super.destroy()
    this._editorFilesStore.revokeUrls(this._editorFilesStore.urlToFileInput)
    for (const store of [this._editorFilesStore, this._editorUiStore, this._editorLinksStore]) store.destroy()
  }

  private showContent() {
    this.oEditor?.setHtml(this.oContent)
  }
}
