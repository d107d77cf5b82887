import { actionBound, computed, observable, observableRef } from 'mobx'
import { BaseStore } from 'src/core/base/base-store'
import { bind, log } from 'src/core/base/decorators'
import type { CapturedType } from 'src/core/media/file-types'
import { saveDownload } from 'src/storage/save-download'
import { LocalInputDevicesStore } from '../media/local-input-devices-store'
import type { RootStore } from '../root-store'
import type { SessionStore } from '../session/session-store'
import { getDraftText, isEmptyLine, parseHtml } from './draft-html'
import { createPdf, getDocumentName, prepareForPdf } from './draft-pdf'
import { EditorDicomStore } from './editor-dicom-store'
import { EditorFilesStore } from './editor-files-store'
import { EditorLinkPreviewStore } from './editor-link-preview-store'
import { EditorLinksStore } from './editor-links-store'
import { EditorUIStore } from './editor-ui-store'
import type { UrlToFileInput } from './file-input'
import { convertFontSizesToPt } from './font-sizes'
import { linkAddresses } from './link-addresses'
import { findQuietPlace, insertQuietly, keepSelected } from './tile-place'
import type { WritingField } from './writing-field'

/** The message being written: its text and its files. */
export class EditorStore extends BaseStore {
  readonly _editorFilesStore: EditorFilesStore
  readonly _editorDicomStore: EditorDicomStore
  readonly _editorUiStore: EditorUIStore
  readonly _editorLinksStore: EditorLinksStore
  readonly _editorLinkPreviewStore: EditorLinkPreviewStore

  @observable accessor oContent = ''
  /** The field on the page, when there is one; the content lives without it too. */
  @observableRef accessor oEditor: WritingField | null = null
  /** Answers the question whether the composer may be cleared. */
  @observableRef accessor oResetWarningCb: ((answer: boolean) => void) | null = null
  @observableRef accessor oLoadingTasks: ReadonlySet<string> = new Set()
  /** What is being recorded for the message, and with which devices; both are there while the recorder is open. */
  @observable accessor oActiveMediaRecorderType: CapturedType | null = null
  @observableRef accessor oLocalInputDevicesStore: LocalInputDevicesStore | null = null

  constructor(
    readonly _root: RootStore,
    readonly _session: SessionStore,
  ) {
    super('Editor')
    this._editorFilesStore = new EditorFilesStore(_session, this)
    this._editorDicomStore = new EditorDicomStore(_session, this)
    this._editorUiStore = new EditorUIStore(_session, this)
    this._editorLinksStore = new EditorLinksStore(_session, this)
    this._editorLinkPreviewStore = new EditorLinkPreviewStore(_session, this)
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

  /** Takes over what stands in the field. An address at its end may not have become a link yet. */
  @actionBound @log() updateContent() {
    if (this.oEditor) this.oContent = linkAddresses(convertFontSizesToPt(this.oEditor.getHtml()))
  }

  /** At the caret, or at the end while there is no field. */
  @actionBound @log() insertContent(html: string, addBlank = false) {
    const added = convertFontSizesToPt(html) + (addBlank ? '&nbsp;' : '')
    if (this.oEditor) this.oEditor.insertHtml(added)
    else this.oContent += added
    this.updateContent()
  }

  /** For a text that takes a while: it stands where the caret is now, and no word is torn apart. */
  keepCaret(): (html: string) => void {
    const place = this.oEditor?.getRange().cloneRange()
    const removeSelected = place && keepSelected(place)
    return html => {
      const end = place && this.oEditor && findQuietPlace(this.oEditor, place)
      if (!end) return this.insertContent(html)
      this.changeContent(true, () => {
        removeSelected?.()
        insertQuietly(place, end, convertFontSizesToPt(html))
      })
    }
  }

  /** Changes what stands there, with a field or without. `isStep`: undone by itself, if nothing else is. */
  @actionBound changeContent<T>(isStep: boolean, change: (body: HTMLElement) => T): T {
    const { oEditor } = this
    const body = oEditor?.body ?? parseHtml(this.oContent)
    let result!: T
    const run = () => void (result = change(body))
    if (oEditor && isStep) oEditor.change(run)
    else run()
    oEditor?.fit()
    if (!oEditor) this.oContent = body.innerHTML
    else if (isStep) this.updateContent()
    return result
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
    this._editorDicomStore.cancel()
    this._editorUiStore.reset()
    this.oLoadingTasks = new Set()
    this._editorFilesStore.questions.end()
    this.oContent = content
    this.showContent()
  }

  /**
   * Asks before marks on its images go. False when somebody wants to keep them, or has gone on writing meanwhile: that stays, and
   * all that was there with it.
   */
  @bind @log() async clear(): Promise<boolean> {
    this.updateContent()
    const { oContent } = this
    const canLeave = this._session.viewerStore.leaveDraft(false)
    if (canLeave !== true && !(await canLeave)) return false
    this.updateContent()
    if (this.oContent !== oContent) return false
    this.reset()
    return true
  }

  /** Asks before it clears what somebody has written. */
  @bind @log() async resetWithWarn(): Promise<boolean> {
    this.oResetWarningCb?.(false)
    let ask!: (answer: boolean) => void
    const answering = new Promise<boolean>(resolve => (ask = resolve))
    this.setResetWarningCb(ask)
    const answer = await answering
    if (this.oResetWarningCb === ask) this.setResetWarningCb(null) // else somebody has asked anew meanwhile
    return answer && this.clear()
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
      await saveDownload(db.files, name, pdf)
    } finally {
      this.removeLoadingTask(task)
    }
  }

  @actionBound @log('type') openMediaRecorder(type: CapturedType) {
    this.oLocalInputDevicesStore = new LocalInputDevicesStore(this._root, this._session)
    this.oActiveMediaRecorderType = type
  }
  @actionBound @log() closeMediaRecorder() {
    this.oLocalInputDevicesStore?.destroy()
    this.oLocalInputDevicesStore = null
    this.oActiveMediaRecorderType = null
  }

  /** `work` belongs to the message that is there now; it is told when that has been sent or cleared. */
  async whileLoading<T>(work: (isOver: () => boolean) => Promise<T>): Promise<T> {
    const task = this.addLoadingTask()
    try {
      return await work(() => !this.oLoadingTasks.has(task))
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
    this.closeMediaRecorder()
    this._editorFilesStore.revokeUrls(this._editorFilesStore.urlToFileInput)
    this._editorDicomStore.destroy()
    const { _editorFilesStore, _editorUiStore, _editorLinksStore, _editorLinkPreviewStore } = this
    for (const store of [_editorFilesStore, _editorUiStore, _editorLinksStore, _editorLinkPreviewStore]) store.destroy()
  }

  private showContent() {
    this.oEditor?.setHtml(this.oContent)
  }
}
