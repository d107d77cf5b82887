/*
 * Connects the session to the bridge's actual work, which is loaded by a dynamic import. A chosen
 * folder in initialized settings starts the loading, and so does a queue call; each call passes
 * through use(), which waits for the BridgeWork and then hands the request on. Callers get nothing
 * back, and failures end in the console. Choosing the folder is separate: it only writes the
 * setting, which the reaction then sees.
 */
import { computed, reaction } from 'mobx'
import { BaseStore } from 'src/core/base/base-store'
import { bind, log } from 'src/core/base/decorators'
import { describeException } from 'src/core/failures/describe-exception'
import { OsName } from 'src/core/device/device-facts'
import { Environment, type EnvironmentFacts } from 'src/core/environment/environment'
import { FetchedPart } from 'src/core/loading/fetched-part'
import type { RootStore } from '../root-store'
import type { SessionStore } from '../session/session-store'
import type { ReceiveNotice } from './bridge-notices'
import type { BridgeMessage, BridgeWork } from './bridge-work'

/**
 * Exchanges files with other medical software, through a folder on this device. What does so is fetched where a folder
 * has been chosen.
 */
export class DicomBridgeStore extends BaseStore {
  static isSupported = ({ isApp, os }: Pick<EnvironmentFacts, 'isApp' | 'os'> = Environment) =>
    isApp && [OsName.Windows, OsName.Linux].includes(os)

  readonly work = new FetchedPart(async () => {
    const { BridgeWork } = await import('./bridge-work')
    return new BridgeWork(this._session)
  })

  constructor(
    readonly _root: RootStore,
    readonly _session: SessionStore,
  ) {
    super('DicomBridge')
    const { userSettingsStore: settings } = _session
    // The reaction compares a boolean, not the path: going from '/a' to '/b' keeps it true and
    // does not run the effect again. The empty callback asks nothing of the work; it is there to
    // get it loaded.
    this.setupReactions(
      reaction(
        () => settings.oInitialized && Boolean(settings.oDicomBridgeStoragePath),
        hasFolder => hasFolder && this.use(() => undefined),
      ),
    )
  }

  /** Who gets the files that name nobody. */
  @computed get cInboxManualForwardUserIds(): string[] {
    // Slots may be empty strings: ['', '17', ''] gives ['17'].
    return this._session.userSettingsStore.oDicomBridgeInboxManualForwardUserIds.filter(Boolean)
  }

  @bind @log() async requestStorageLocation() {
    try {
      // Without a desktop API this is undefined, just as for a closed dialog, and both end without
      // a message.
      const folder = await this._root.desktopApi?.requestSelectFolderDialog()
      if (!folder) return
      // The path is stored only with permission, so after a refusal the earlier folder stays in
      // use.
      if (folder.hasPermission) this._session.userSettingsStore.setDicomBridgeStoragePath(folder.path)
      else BaseStore.emitError({ message: 'flash.errors.dicom_bridge_location_permission' })
    } catch (error) {
      BaseStore.emitError(describeException(error))
    }
  }

  @bind addToMessageQueue(key: string, message: BridgeMessage) {
    this.use(work => work.addToMessageQueue(key, message))
  }
  @bind addReceiveNotificationToQueue(notice: ReceiveNotice) {
    this.use(work => work.addReceiveNotificationToQueue(notice))
  }
  @bind addOutboxFileToQueue(hash: string, messageId: string) {
    this.use(work => work.addOutboxFileToQueue(hash, messageId))
  }

  private use(ask: (work: BridgeWork) => unknown) {
    // Being async, this turns an exception thrown by `ask` itself into a rejection too, so that
    // one catch covers loading, synchronous errors and promises that `ask` returns.
    const run = async () => ask(await this.work.use())
    run().catch(error => console.error('DICOM bridge:', error))
  }

  @bind override destroy() {
    super.destroy()
    this.work.close()
  }
}
