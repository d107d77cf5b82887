import { BaseStore } from 'src/core/base-store'
import { bind } from 'src/core/decorators'
import { FetchedPart } from 'src/core/fetched-part'
import type { RootStore } from '../root-store'
import type { SessionStore } from '../session/session-store'
import { getActiveLayoutFromBindGroup } from './active-layout'

/**
 * The images and documents that a user looks at. Made at sign-in, this store stays small: what is only needed by those
 * who look at something is fetched then.
 */
export class ViewerStore extends BaseStore {
  static readonly getActiveLayoutFromBindGroup = getActiveLayoutFromBindGroup

  readonly tools = new FetchedPart(async () => {
    const { ChosenTools } = await import('./chosen-tools')
    return new ChosenTools(this._session)
  })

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

  @bind override destroy() {
    super.destroy()
    this.tools.close()
  }
}
