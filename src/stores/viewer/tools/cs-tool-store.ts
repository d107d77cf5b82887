import { actionBound, computed, observable, observableRef, reaction } from 'mobx'
import { BaseStore } from 'src/core/base/base-store'
import { bind, log } from 'src/core/base/decorators'
import type { ViewerAction, ViewerBind, ViewerMouseTool } from 'src/core/viewer/viewer-tools'
import { type FrameRate, readFrameRate } from 'src/imaging/pixels/frame-rate'
import { type HeldTools, ImageTools } from 'src/imaging/pixels/tools'
import type { CsRendererViewportStore } from '../images/cs-renderer-viewport-store'
import { isMouseTool } from './bind-rules'

type CinePlayOptions = { fps: number; play: boolean }
type RequestText = { defaultValue: string; cb: (text: string | null) => void }

/** As mouse events number them. */
export enum MouseButton {
  Left = 0,
  Middle = 1,
  Right = 2,
}

const asTool = (bind: ViewerBind | null) => (bind && isMouseTool(bind) ? bind : null)

/** What the pointer does in one tile, and the film that its images make. */
export class CsToolStore extends BaseStore {
  /** Of the main button, and of a finger. */
  @observable accessor oActiveTool: ViewerMouseTool | null = null
  @observable accessor oRightClickTool: ViewerBind | null = null
  @observable accessor oMiddleClickTool: ViewerBind | null = null
  /** Null while there is no film. */
  @observableRef accessor oCinePlayOptions: CinePlayOptions | null = null
  /** Somebody has drawn an arrow, or wants to change its text. */
  @observableRef accessor oRequestText: RequestText | null = null
  @observable private accessor oPressedButton = MouseButton.Left
  readonly tools = new ImageTools({
    getCount: () => this.viewport.renderer.imageIds.length,
    move: steps => void this.viewport.updateStackIndex(this.viewport.oStackIndex + steps),
    askText: (defaultValue, cb) => this.setRequestText({ defaultValue, cb }),
  })
  /** Somebody has left an arrow without a text. */
  onNoText = () => {}
  private film: ReturnType<typeof setInterval> | undefined

  constructor(private readonly viewport: CsRendererViewportStore) {
    super('CsTool')
    this.setupReactions(
      // Somebody may have taken a tool by the time that this begins to listen.
      reaction(() => this.cHeldTools, this.tools.hold, { fireImmediately: true }),
      reaction(
        () => (this.oCinePlayOptions?.play ? this.oCinePlayOptions.fps : 0),
        fps => {
          clearInterval(this.film)
          if (fps) this.film = setInterval(this.showNextFrame, 1000 / fps)
        },
      ),
    )
  }

  @computed private get cHeldTools(): HeldTools {
    return {
      primary: this.oActiveTool,
      secondary: asTool(this.oRightClickTool),
      auxiliary: asTool(this.oMiddleClickTool),
    }
  }
  /** The tool of the button that is pressed, or that would answer to a press. */
  @computed get cPointedTool(): ViewerMouseTool | null {
    const { primary, secondary, auxiliary } = this.cHeldTools
    const pressed = { [MouseButton.Left]: primary, [MouseButton.Middle]: auxiliary, [MouseButton.Right]: secondary }
    return pressed[this.oPressedButton] ?? primary
  }

  @actionBound @log('tool') toggleTool(tool: ViewerMouseTool) {
    this.oActiveTool = tool
  }
  @actionBound assignClickTools(right: ViewerBind, middle: ViewerBind) {
    this.oRightClickTool = right
    this.oMiddleClickTool = middle
  }

  /** A button that has no tool does something at once. */
  @actionBound press(button: MouseButton) {
    this.oPressedButton = button
    const clicked = { [MouseButton.Middle]: this.oMiddleClickTool, [MouseButton.Right]: this.oRightClickTool }
    const bind = button === MouseButton.Left ? null : clicked[button]
    if (bind && !asTool(bind)) this.viewport.applyAction(bind as ViewerAction)
  }
  @actionBound release() {
    this.oPressedButton = MouseButton.Left
  }

  getFpsFromDicomMetadata(): FrameRate {
    return readFrameRate(this.viewport.getDataset())
  }
  /** Begins a film, or ends it. */
  @actionBound @log() toggleCinePlayTool() {
    this.oCinePlayOptions = this.oCinePlayOptions ? null : { play: true, fps: this.getFpsFromDicomMetadata().fps }
  }
  @actionBound @log('fps') assignFpsToCinePlay(fps: number) {
    if (this.oCinePlayOptions) this.oCinePlayOptions = { ...this.oCinePlayOptions, fps }
  }
  /** Goes on, or stops where it is. */
  @actionBound @log('status') toggleCinePlayState(play = !this.oCinePlayOptions?.play) {
    if (this.oCinePlayOptions) this.oCinePlayOptions = { ...this.oCinePlayOptions, play }
  }

  /** Waits for an image that is still on its way. */
  @bind private showNextFrame() {
    const { oStackIndex, oShownIndex, renderer } = this.viewport
    if (oShownIndex !== oStackIndex && !renderer.oFailed.has(oStackIndex)) return
    void this.viewport.updateStackIndex((oStackIndex + 1) % renderer.imageIds.length)
  }

  @actionBound private setRequestText(value: RequestText | null) {
    this.oRequestText?.cb(null)
    this.oRequestText = value
  }
  /** Without a text there is no new arrow, and an old one stays as it was. */
  @actionBound @log('label') confirmRequestTextCb(label: string) {
    const { cb } = this.oRequestText ?? {}
    this.oRequestText = null
    cb?.(label.trim() || null)
    if (!label.trim()) this.onNoText()
  }
  @actionBound cancelRequestTextCb() {
    this.setRequestText(null)
  }

  @bind override destroy() {
    super.destroy()
    clearInterval(this.film)
    this.cancelRequestTextCb()
    this.tools.destroy()
  }
}
