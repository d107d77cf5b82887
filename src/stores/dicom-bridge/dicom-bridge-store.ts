import { computed } from 'mobx'
import { BaseStore } from 'src/core/base-store'
import { bind, log } from 'src/core/decorators'
import { describeException } from 'src/core/describe-exception'
import { OsName } from 'src/core/device/device-facts'
import { Environment, type EnvironmentFacts } from 'src/core/environment'
import type { RootStore } from '../root-store'
import type { SessionStore } from '../session/session-store'

/** Exchanges files with other medical software, through a folder on this device. */
export class DicomBridgeStore extends BaseStore {
  static isSupported = ({ isApp, os }: Pick<EnvironmentFacts, 'isApp' | 'os'> = Environment) =>
    isApp && [OsName.Windows, OsName.Linux].includes(os)

  constructor(
    readonly _root: RootStore,
    readonly _session: SessionStore,
  ) {
    super('DicomBridge')
  }

  /** Who gets the files that name nobody. */
  @computed get cInboxManualForwardUserIds(): string[] {
    return this._session.userSettingsStore.oDicomBridgeInboxManualForwardUserIds.filter(Boolean)
  }

  @bind @log() async requestStorageLocation() {
    try {
      const folder = await this._root.desktopApi?.requestSelectFolderDialog()
      if (!folder) return
      if (folder.hasPermission) this._session.userSettingsStore.setDicomBridgeStoragePath(folder.path)
      else BaseStore.emitError({ message: 'flash.errors.dicom_bridge_location_permission' })
    } catch (error) {
      BaseStore.emitError(describeException(error))
    }
  }
}
