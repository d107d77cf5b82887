/*
 * Reads and changes the binds that the user settings keep for each modality. Reading lays the
 * saved binds over the defaults, and both updates start from that merged set. They end in
 * saveBinds, which stores the set whole, so a first change also saves the defaults of that moment.
 */
import { makeTraceId } from 'src/core/base/base-store'
import { bind, log } from 'src/core/base/decorators'
import type { Modality } from 'src/core/viewer/dicom-kinds'
import { VIEWER_BIND_SETTINGS_GROUPS } from 'src/core/viewer/viewer-tables'
import type { ViewerBind, ViewerToolGroup } from 'src/core/viewer/viewer-tools'
import type { SessionStore } from '../../session/session-store'
import type { ModalityBinds, MouseToolGroup } from '../../settings/user-settings'
import { assignBinds, isActiveBind } from './bind-rules'
import { getDefaultBinds } from './default-binds'

/** The tools that the user has chosen for each kind of image. */
export class ChosenTools {
  readonly _id = makeTraceId('ChosenTools')

  constructor(private readonly session: Pick<SessionStore, 'userSettingsStore'>) {}

  /**
   * The merge goes by group, not by switch: a saved one-tile layout for CT replaces the default
   * four tiles instead of standing beside them.
   */
  @bind getUserSettingsModalityBinds(modality: Modality): ModalityBinds {
    return {
      ...getDefaultBinds(modality),
      ...this.session.userSettingsStore.oViewerModalityBinds[modality],
    }
  }

  @bind getIsActiveBind(modality: Modality, group: ViewerToolGroup, tool: ViewerBind): boolean {
    return isActiveBind(this.getUserSettingsModalityBinds(modality), group, tool)
  }

  @bind
  @log('group', 'tool', 'modality')
  updateUserSettingsBind(group: ViewerToolGroup, tool: ViewerBind, modality: Modality) {
    const binds = this.getUserSettingsModalityBinds(modality)
    const changed = assignBinds(group, tool, binds, VIEWER_BIND_SETTINGS_GROUPS)
    // Null means that the settings do not list the tool in this group or that it is not kept, and
    // nothing is written.
    if (changed) this.saveBinds(modality, changed)
  }

  @bind
  @log('group', 'modality')
  updateSelectedGroup(group: MouseToolGroup, modality: Modality) {
    this.saveBinds(modality, { ...this.getUserSettingsModalityBinds(modality), selectedGroup: group })
  }

  private saveBinds(modality: Modality, binds: ModalityBinds) {
    const { oViewerModalityBinds, setViewerModalityBinds } = this.session.userSettingsStore
    // The copy keeps the other modalities. The setter is called apart from its store, so it cannot
    // get its `this` from the call.
    setViewerModalityBinds({ ...oViewerModalityBinds, [modality]: binds })
  }
}
