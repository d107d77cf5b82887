import { actionBound, observable } from 'mobx'
import { PanelId } from 'src/core/base/panel-id'
import type { SessionStore } from '../session/session-store'

/** The place that the viewer takes in the window, and gives back. */
export class PanelOpener {
  /** Somebody has opened something, and wants to go on with it. */
  @observable accessor oWantsFocus = false
  private hasHiddenHome = false

  constructor(private readonly session: Pick<SessionStore, 'panelsStore' | 'userSettingsStore'>) {}

  @actionBound open() {
    this.oWantsFocus = true
    this.show()
  }

  /** Who writes goes on writing. */
  @actionBound show() {
    const { panelsStore, userSettingsStore } = this.session
    if (panelsStore.isInSight(PanelId.Viewer)) return
    // A narrow window keeps the chat beside the file, not the list of people.
    const { oVisiblePanels: shown, cAvailableSlots } = panelsStore
    if (cAvailableSlots > 1 && shown.size >= cAvailableSlots && shown.has(PanelId.Dialog) && shown.has(PanelId.Home)) {
      panelsStore.hidePanel(PanelId.Home)
      this.hasHiddenHome = true
    }
    panelsStore.showPanel(PanelId.Viewer)
    if (userSettingsStore.oViewerOpenFullscreen) panelsStore.setFullscreenPanel(PanelId.Viewer)
  }

  @actionBound endFocusing() {
    this.oWantsFocus = false
  }

  giveBack() {
    if (this.hasHiddenHome) this.session.panelsStore.showPanel(PanelId.Home)
    this.hasHiddenHome = false
  }
}
