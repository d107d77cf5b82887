import { BaseStore } from 'src/core/base-store'
import { bind, log } from 'src/core/decorators'
import type { Modality } from 'src/core/dicom-kinds'
import { VIEWER_BIND_SETTINGS_GROUPS } from 'src/core/viewer-tables'
import type { ViewerBind, ViewerToolGroup } from 'src/core/viewer-tools'
import type { RootStore } from '../root-store'
import type { SessionStore } from '../session/session-store'
import type { ModalityBinds, MouseToolGroup } from '../settings/user-settings'
import { assignBinds, getActiveLayoutFromBindGroup, isActiveBind } from './bind-rules'
import { ViewerCsBinds } from './viewer-cs-binds'

/** The images and documents that a user looks at, and the tools chosen for each kind of image. */
export class ViewerStore extends BaseStore {
  static readonly getActiveLayoutFromBindGroup = getActiveLayoutFromBindGroup

  constructor(
    readonly _root: RootStore,
    readonly _session: SessionStore,
  ) {
    super('Viewer')
  }

  getUserSettingsModalityBinds = (modality: Modality): ModalityBinds => ({
    ...ViewerCsBinds.getDefaultBinds(modality),
    ...this._session.userSettingsStore.oViewerModalityBinds[modality],
  })

  getIsActiveBind = (modality: Modality, group: ViewerToolGroup, tool: ViewerBind): boolean =>
    isActiveBind(this.getUserSettingsModalityBinds(modality), group, tool)

  @bind
  @log('updateUserSettingsBind', ['group', 'tool', 'modality'])
  updateUserSettingsBind(group: ViewerToolGroup, tool: ViewerBind, modality: Modality) {
    const binds = this.getUserSettingsModalityBinds(modality)
    const changed = assignBinds(group, tool, binds, VIEWER_BIND_SETTINGS_GROUPS)
    if (changed) this.saveBinds(modality, changed)
  }

  @bind
  @log('updateSelectedGroup', ['group', 'modality'])
  updateSelectedGroup(group: MouseToolGroup, modality: Modality) {
    this.saveBinds(modality, { ...this.getUserSettingsModalityBinds(modality), selectedGroup: group })
  }

  private saveBinds(modality: Modality, binds: ModalityBinds) {
    const { oViewerModalityBinds, setViewerModalityBinds } = this._session.userSettingsStore
    setViewerModalityBinds({ ...oViewerModalityBinds, [modality]: binds })
  }
}
