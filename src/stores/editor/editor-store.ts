import { BaseStore } from 'src/core/base-store'
import type { RootStore } from '../root-store'
import type { SessionStore } from '../session/session-store'
import type { UrlToFileInput } from './file-input'

/** What other stores and the chat panel use of the message composer. */
export declare class EditorStore extends BaseStore {
  readonly _editorFilesStore: {
    readonly urlToFileInput: UrlToFileInput
    /** Deletes stored editor files that neither the composer nor a queued message uses. */
    clearTrash(): Promise<void>
    revokeUrls(files: UrlToFileInput): void
  }
  readonly _editorDicomStore: {
    getEstimatedTotalSeriesSize(): number
    createZips(): Promise<void>
    /** Size of the text over a series' tile, 0 for none. */
    readonly cThumbMetadataPreviewFontSize: number
  }
  readonly _editorUiStore: { readonly cHideEditor: boolean; updateHeaderPosition(): void }
  /** The composer's HTML. */
  oContent: string
  /** Answers the question whether the composer may be cleared. */
  oResetWarningCb: ((answer: boolean) => void) | null
  oEditor: { focus(): void } | null
  readonly cIsEmpty: boolean
  readonly cHasLoadingTasks: boolean
  constructor(root: RootStore, session: SessionStore)
  isContentValid(): boolean
  updateContent(): void
  insertContent(html: string, addBlank?: boolean): void
  reset(keepFiles?: boolean): void
  resetWithWarn(): Promise<boolean>
  closePopupActions(): void
}
