import { computed } from 'mobx'
import { BaseStore } from 'src/core/base/base-store'
import { bind, log } from 'src/core/base/decorators'
import { FetchedPart } from 'src/core/loading/fetched-part'
import { AttachmentType } from 'src/core/media/file-types'
import { ViewerSourceOrigin } from 'src/core/viewer/viewer-sources'
import type { FileRecord } from 'src/storage/records'
import type { RootStore } from '../root-store'
import type { SessionStore } from '../session/session-store'
import { getActiveLayoutFromBindGroup } from './active-layout'
import { releaseAddresses } from './sources/chat-sources'
import { ReceivingFiles } from './sources/receiving-files'
import { isOf, type ShownSource, type ViewerSource } from './sources/viewer-source'

const { Chat, Editor } = ViewerSourceOrigin
const NOTHING: readonly ShownSource[] = []

/**
 * The images and documents that a user looks at. Made at sign-in, this store stays small: what is only needed by those
 * who look at something is fetched then.
 */
export class ViewerStore extends BaseStore {
  static readonly getActiveLayoutFromBindGroup = getActiveLayoutFromBindGroup

  readonly tools = new FetchedPart(async () => {
    const { ChosenTools } = await import('./tools/chosen-tools')
    return new ChosenTools(this._session)
  })
  readonly board = new FetchedPart(async () => {
    const { ViewerBoard } = await import('./viewer-board')
    return new ViewerBoard(this._session, this._viewerChatSyncStore)
  })
  readonly _viewerChatSyncStore = new ReceivingFiles()
  /** Tells a file that was pressed from one that was pressed later. */
  private requests = 0

  constructor(
    readonly _root: RootStore,
    readonly _session: SessionStore,
  ) {
    super('Viewer')
  }

  get getUserSettingsModalityBinds() {
    return this.tools.part.getUserSettingsModalityBinds
  }
  get getIsActiveBind() {
    return this.tools.part.getIsActiveBind
  }
  get updateUserSettingsBind() {
    return this.tools.part.updateUserSettingsBind
  }
  get updateSelectedGroup() {
    return this.tools.part.updateSelectedGroup
  }

  @computed get oSrcList(): readonly ShownSource[] {
    return this.board.oPart?.oSrcList ?? NOTHING
  }

  /** Of a message that was received. */
  @computed get cChatFiles(): readonly ShownSource[] {
    return this.board.oPart?.oPlace === Chat ? this.oSrcList : NOTHING
  }

  /** Whether a file of this place is on show. */
  isSrcExist = (id: string, place: ViewerSourceOrigin): boolean =>
    this.board.oPart?.oPlace === place && this.oSrcList.some(isOf(id))

  @bind @log('id') openExistingSrc(id: string) {
    this.board.part.openExistingSrc(id)
  }

  /** Somebody is about to press on a file of a message. */
  @bind async prepare(file: FileRecord): Promise<void> {
    try {
      const board = await this.board.use()
      board.approached.pointAtFile(file)
      if (file.attachmentType === AttachmentType.PDF) (await import('src/storage/media/pdf-file')).preparePdf()
    } catch {
      // It is fetched anew when it is needed.
    }
  }

  /** False when there is nothing to show, or when somebody has opened something else meanwhile. */
  @bind @log() async view(
    asked: readonly ViewerSource[] | Promise<readonly ViewerSource[]>,
    place: ViewerSourceOrigin,
    activeId?: string,
  ): Promise<boolean> {
    const request = ++this.requests
    const [sources, board] = await Promise.all([asked, this.board.use(), this.tools.use()])
    const isCurrent = () => request === this.requests && !this.destroyed
    const pressed = sources.find(({ id }) => id === activeId) ?? sources[0]
    if (pressed && isCurrent()) await board.pressed.read(pressed)
    const isWanted = pressed && isCurrent()
    const isShown = isWanted && (await board.view(sources, place, activeId))
    if (isCurrent()) board.pressed.drop()
    if (!isShown && place === Chat) sources.forEach(releaseAddresses)
    return isShown
  }

  /** See the board. */
  leaveDraft = (isSent: boolean) => this.board.oPart?.leaveDraft(isSent) ?? true

  /** The message whose files are on show is gone. */
  @bind @log() close() {
    void this.board.oPart?.leaveMessage()
  }

  /** A file of the message that is being written, by the address of its tile. */
  @bind @log() async viewDraft(url: string): Promise<void> {
    const board = await this.board.use()
    this._session.editorStore.updateContent() // what was added a moment ago stands only in the field
    if (board.oPlace === Editor && !this.isSrcExist(url, Editor) && this.oSrcList.length) board.followDraft()
    if (this.isSrcExist(url, Editor)) return this.openExistingSrc(url)
    await this.view(board.readDraft(), Editor, url)
  }

  @bind override destroy() {
    super.destroy()
    this.tools.close()
    this.board.close()
  }
}
