import { actionBound, computed, observable, observableRef } from 'mobx'
import { BaseStore } from 'src/core/base-store'
import { bind, log } from 'src/core/decorators'
import { GridLayout, GridSize } from 'src/core/media/file-types'
import type { RootStore } from '../root-store'
import type { SessionStore } from '../session/session-store'
import { getDraftText, isEmptyLine, parseHtml } from './draft-html'
import { insertIntoField, tidyField } from './editor-field'
import { EditorFilesStore } from './editor-files-store'
import type { UrlToFileInput } from './file-input'

/** Small tiles have no room for a text that can be read. */
const THUMB_METADATA_FONT_SIZES: Readonly<Record<GridLayout, Record<GridSize, number>>> = {
  [GridLayout.Square]: { [GridSize.Large]: 14, [GridSize.Medium]: 10, [GridSize.Small]: 8 },
  [GridLayout.Landscape]: { [GridSize.Large]: 16, [GridSize.Medium]: 9, [GridSize.Small]: 0 },
  [GridLayout.Portrait]: { [GridSize.Large]: 14, [GridSize.Medium]: 10, [GridSize.Small]: 0 },
}

/** The caret needs a paragraph to stand in. */
const EMPTY_FIELD = '<p><br></p>'

/** The message being written: its text and its files. */
export class EditorStore extends BaseStore {
  readonly _editorFilesStore: EditorFilesStore
  /** Series of medical images can't be attached as such yet. */
  readonly _editorDicomStore: {
    getEstimatedTotalSeriesSize(): number
    /** Packs the series that the HTML names, from what is stored of them, each into one archive. */
    createZips(html: string): Promise<UrlToFileInput>
    /** Size of the text over a series' tile in pixels, 0 for none. */
    readonly cThumbMetadataPreviewFontSize: number
  }
  readonly _editorUiStore: { readonly cHideEditor: boolean; updateHeaderPosition(): void }

  @observable accessor oContent = ''
  /** The field on the page, when there is one; the content lives without it too. */
  @observableRef accessor oEditor: HTMLElement | null = null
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
      getEstimatedTotalSeriesSize: () => 0,
      createZips: async () => new Map(),
      get cThumbMetadataPreviewFontSize() {
        const { oChatGridLayout, oChatGridSize } = _session.userSettingsStore
        return THUMB_METADATA_FONT_SIZES[oChatGridLayout][oChatGridSize]
      },
    }
    this._editorUiStore = {
      get cHideEditor() {
        const { cActiveContact, oActiveGuestContactOnline } = _session.selectionStore
        return Boolean(cActiveContact?.deleted) || oActiveGuestContactOnline === false
      },
      // The toolbar stays in sight by its style.
      updateHeaderPosition: () => undefined,
    }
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
  @actionBound @log() setEditor(editor: HTMLElement | null) {
    this.oEditor = editor
    if (editor) document.execCommand('defaultParagraphSeparator', false, 'p')
    this.showContent()
  }

  /** Takes over what stands in the field. */
  @actionBound @log() updateContent() {
    if (!this.oEditor) return
    tidyField(this.oEditor)
    this.oContent = this.oEditor.innerHTML
  }

  /** At the caret, or at the end while somebody is busy elsewhere. */
  @actionBound @log() insertContent(html: string, addBlank = false) {
    const added = addBlank ? `${html}&nbsp;` : html
    if (this.oEditor) insertIntoField(this.oEditor, added)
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
    this.oLoadingTasks = new Set()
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

  /** Tiles have their only button on themselves: nothing is open over them. */
  closePopupActions() {}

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
    this._editorFilesStore.destroy()
  }

  private showContent() {
    if (this.oEditor) this.oEditor.innerHTML = this.oContent || EMPTY_FIELD
  }
}
