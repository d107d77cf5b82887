import { actionBound, observable, observableRef } from 'mobx'
import { type AppUpdatePayload, CommonSocketMessage } from 'src/api/socket-messages'
import { BaseStore } from 'src/core/base-store'
import { bind, log } from 'src/core/decorators'
import { Environment } from 'src/core/environment'
import { compareVersions } from 'src/core/versions'
import type { RootStore } from './root-store'

export enum AppUpdateType {
  Optional = 'Optional',
  Mandatory = 'Mandatory',
  Silent = 'Silent',
}

export type AppUpdate = { type: AppUpdateType; version: string }

const UPDATE_PREINSTALL_DELAY_MS = 5000
const TRIED_VERSION_KEY = 'TriedVersion'

/** The offer that follows from the versions the server announces, or none. */
export function chooseUpdate(
  app: string,
  { min, minSilent, max }: Record<'min' | 'minSilent' | 'max', string>,
): AppUpdate | null {
  if (compareVersions(min, app) > 0) {
    return { type: min === minSilent ? AppUpdateType.Silent : AppUpdateType.Mandatory, version: max }
  }
  return compareVersions(max, app) > 0 ? { type: AppUpdateType.Optional, version: max } : null
}

/** The address that makes the browser fetch the page anew; everything else in it stays. */
export function reloadAddress(href: string, now: number): string {
  const url = new URL(href)
  const others = url.search
    .slice(1)
    .split('&')
    .filter(part => part && !/^t(=|$)/.test(part))
  url.search = [...others, `t=${now}`].join('&')
  return url.href
}

/** Turns announced versions into an offer, and carries an accepted one out. */
export class UpdatesStore extends BaseStore {
  @observableRef accessor oUpdate: AppUpdate | null = null
  @observable accessor oUpdateAccepted = false
  @observableRef accessor oDownloadProgress: { percent: number } | null = null
  /** The notice of the last seconds before the shell installs. */
  @observable accessor oShowPreinstallMessage = false
  @observable accessor oError = false
  isDownloading = false
  /** Until the shell installs: the sessions have ended for the update. */
  private isOffline = false

  constructor(readonly _root: RootStore) {
    super('Updates')
    const events = _root.desktopApi?.on
    events?.updateDownloadProgress(this.handleDesktopDownloadProgress)
    events?.updateDownloaded(this.handleDesktopUpdateDownloaded)
    events?.updateError(this.handleDesktopUpdateError)
    this.setupSocketMessages(_root.socketApi, undefined, {
      type: CommonSocketMessage.AppUpdateIn,
      callback: this.handleSocketAppUpdateIn,
    })
  }

  /** Comes with every connection, so an offer that is known already must not bring the window to the front again. */
  @bind @log('payload') handleSocketAppUpdateIn(payload: AppUpdatePayload) {
    const update = chooseUpdate(Environment.appVersion, payload)
    if (!update) return
    // Tried without success, as where an old page is still served: again by itself would never end.
    if (update.type === AppUpdateType.Silent && sessionStorage.getItem(TRIED_VERSION_KEY) === update.version) {
      update.type = AppUpdateType.Mandatory
    }
    const isKnown = this.oUpdate?.type === update.type && this.oUpdate.version === update.version
    if (!isKnown) this._root.desktopApi?.restoreWindow().catch(() => undefined)
    this.setUpdate(update)
    if (update.type === AppUpdateType.Silent) void this.acceptUpdate()
  }

  @bind @log() async acceptUpdate() {
    if (!this.oUpdate || this.isDownloading) return
    if (Environment.isDesktopApp) await this.downloadUpdate(this.oUpdate)
    else if (Environment.isWeb) this.reloadPage(this.oUpdate.version)
  }

  private reloadPage(version: string) {
    sessionStorage.setItem(TRIED_VERSION_KEY, version)
    this._root.stopAskingBeforeUnload()
    location.replace(reloadAddress(location.href, Date.now()))
  }

  private async downloadUpdate({ type }: AppUpdate) {
    this.setError(false)
    this.setUpdateAccepted(true)
    this.setDownloadProgress(null)
    this.isDownloading = true
    this._root.desktopApi?.downloadUpdate(type === AppUpdateType.Silent).catch(this.handleDesktopUpdateError)
    if (type !== AppUpdateType.Optional || this.isOffline) return
    this.isOffline = true
    await this._root.sessionsStore.removeAllSessions(true)
    this._root.socketApi.incrementRequestOffline()
  }

  @bind handleDesktopDownloadProgress(progress: { percent: number }) {
    this.setDownloadProgress(progress)
  }

  @bind @log() handleDesktopUpdateDownloaded() {
    this.isDownloading = false
    const install = () => void this._root.desktopApi?.quitAndInstall().catch(this.handleDesktopUpdateError)
    if (this.oUpdate?.type === AppUpdateType.Silent) return install()
    this.setShowPreinstallMessage(true)
    setTimeout(install, UPDATE_PREINSTALL_DELAY_MS)
  }

  @bind @log() handleDesktopUpdateError() {
    this.isDownloading = false
    this.setShowPreinstallMessage(false)
    this.setError(true)
    if (this.oUpdate?.type !== AppUpdateType.Silent) return
    // Nothing is shown of a silent update: people would sit in front of an empty window.
    sessionStorage.setItem(TRIED_VERSION_KEY, this.oUpdate.version)
    this.setUpdate({ ...this.oUpdate, type: AppUpdateType.Mandatory })
  }

  @actionBound @log('value') setUpdate(value: AppUpdate | null) {
    this.oUpdate = value
  }
  @actionBound @log('value') setUpdateAccepted(value: boolean) {
    this.oUpdateAccepted = value
  }
  @actionBound @log('value') setDownloadProgress(value: { percent: number } | null) {
    this.oDownloadProgress = value
  }
  @actionBound @log('value') setShowPreinstallMessage(value: boolean) {
    this.oShowPreinstallMessage = value
  }
  @actionBound @log('value') setError(value: boolean) {
    this.oError = value
  }
}
