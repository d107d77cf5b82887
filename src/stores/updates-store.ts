import { actionBound, observable, observableRef, when } from 'mobx'
import { type AppUpdatePayload, CommonSocketMessage } from 'src/api/socket-messages'
import { BaseStore } from 'src/core/base/base-store'
import { bind, log } from 'src/core/base/decorators'
import { Environment } from 'src/core/environment/environment'
import { compareVersions } from 'src/core/environment/versions'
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

/** In this page, or before the desktop app has ended for it. */
const isTried = (version: string) =>
  [sessionStorage, localStorage].some(storage => storage.getItem(TRIED_VERSION_KEY) === version)

/** The files of an old version may be gone. */
const loadRestarts = () => import('./restarts').catch(() => null)

/** Turns announced versions into an offer, and carries an accepted one out. */
export class UpdatesStore extends BaseStore {
  @observableRef accessor oUpdate: AppUpdate | null = null
  @observable accessor oUpdateAccepted = false
  @observableRef accessor oDownloadProgress: { percent: number } | null = null
  /** The notice of the last seconds before the shell installs. */
  @observable accessor oShowPreinstallMessage = false
  @observable accessor oError = false
  /** Somebody has something to finish first. The next version asks again, or the next start. */
  @observable accessor oPostponed = false
  isDownloading = false
  /** Until the shell installs: the sessions end, or have ended, for the update. */
  private leaving?: Promise<void>
  /** Of an update that nobody has accepted: only the moment is missing, or the answer. */
  isDownloaded = false
  /** Asks again, and answers true, where there is more to lose by now than when somebody accepted. */
  private askAgain?: () => boolean
  private stopWaiting?: () => void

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
    this.setupReactions(() => this.stopWaiting?.())
  }

  /** Comes with every connection, so an offer that is known already must not bring the window to the front again. */
  @bind @log('payload') handleSocketAppUpdateIn(payload: AppUpdatePayload) {
    const update = chooseUpdate(Environment.appVersion, payload)
    if (!update) return
    // Tried without success, as where an old page is still served, or a system refuses it: again by itself would never end.
    if (update.type === AppUpdateType.Silent && isTried(update.version)) update.type = AppUpdateType.Mandatory
    const isSilent = update.type === AppUpdateType.Silent
    const isNew = !this.isOffered(update)
    if (isNew) {
      this.isDownloaded = false
      if (!this.oUpdateAccepted) this.stopWaiting?.()
      if (!isSilent) this._root.desktopApi?.restoreWindow().catch(() => undefined)
    }
    // Whoever has put it off isn't interrupted by each break of the line.
    if (isNew || !this._root.sessionsStore.oSessions.size) this.setPostponed(false)
    this.setUpdate(update)
    if (isSilent) void this.carryOut(update)
  }

  private isOffered({ type, version }: AppUpdate) {
    return this.oUpdate?.type === type && this.oUpdate.version === version
  }

  /** Somebody wants it now, and knows what ends by it. */
  @bind @log() async acceptUpdate() {
    if (this.oUpdate?.type === AppUpdateType.Silent) this.showSilentUpdate(this.oUpdate)
    if (this.oUpdate) await this.carryOut(this.oUpdate)
  }

  private async carryOut(update: AppUpdate) {
    if (Environment.isDesktopApp) await this.downloadUpdate(update)
    else if (Environment.isWeb) await this.whenAllowed(update, () => this.reloadPage(update.version))
  }

  /** What comes by itself takes nothing away: it waits until nobody here has anything to lose. */
  private async whenAllowed(update: AppUpdate, goOn: () => unknown) {
    const { oAuthStore, sessionsStore } = this._root
    if (update.type !== AppUpdateType.Silent || !(oAuthStore || sessionsStore.oSessions.size)) return goOn()
    const restarts = await loadRestarts()
    if (!this.isOffered(update)) return
    if (!restarts) return this.showSilentUpdate(update)
    this.stopWaiting?.()
    this.stopWaiting = restarts.whenRestartable(this._root, goOn)
  }

  private reloadPage(version: string) {
    sessionStorage.setItem(TRIED_VERSION_KEY, version)
    this._root.stopAskingBeforeUnload()
    location.replace(reloadAddress(location.href, Date.now()))
  }

  private async downloadUpdate({ type }: AppUpdate) {
    const isSilent = type === AppUpdateType.Silent
    if (!isSilent && !this.oUpdateAccepted) {
      this.setUpdateAccepted(true)
      void loadRestarts().then(restarts => (this.askAgain = restarts?.watchWork(this)))
    }
    if (this.isDownloading || (isSilent && this.isDownloaded)) return
    if (this.isDownloaded) return this.handleDesktopUpdateDownloaded()
    this.setError(false)
    this.setDownloadProgress(null)
    this.isDownloading = true
    this._root.desktopApi?.downloadUpdate(isSilent).catch(this.handleDesktopUpdateError)
    if (type === AppUpdateType.Optional) await (this.leaving ??= this.leave())
  }

  private async leave() {
    await this._root.sessionsStore.removeAllSessions(true)
    this._root.socketApi.incrementRequestOffline()
  }

  /** Whoever had to leave for a download that failed comes back. */
  @bind @log() async postponeUpdate() {
    this.setPostponed(true)
    this.setError(false)
    this.setUpdateAccepted(false)
    if (!this.leaving) return
    await this.leaving
    this.leaving = undefined
    this._root.socketApi.decrementRequestOffline()
    await this._root.sessionsStore.restoreSessions(await this._root.readSavedLogins())
  }

  @bind handleDesktopDownloadProgress(progress: { percent: number }) {
    this.setDownloadProgress(progress)
  }

  @bind @log() handleDesktopUpdateDownloaded() {
    this.isDownloading = false
    if (!this.oUpdateAccepted) {
      this.isDownloaded = true
      if (this.oUpdate?.type === AppUpdateType.Silent) void this.whenAllowed(this.oUpdate, this.install)
      return
    }
    this.setShowPreinstallMessage(true)
    // Whoever is called meanwhile can talk to the end.
    setTimeout(() => {
      this.stopWaiting?.()
      this.stopWaiting = when(() => !this.hasCall, this.install)
    }, UPDATE_PREINSTALL_DELAY_MS)
  }

  /** Somebody talks, is called, or is being recorded. */
  get hasCall() {
    const sessions = [...this._root.sessionsStore.oSessions.values()]
    return sessions.some(
      ({ callManagerStore, editorStore }) => callManagerStore.oCalls.size || editorStore.oActiveMediaRecorderType,
    )
  }

  /** The window has to close for it. */
  @bind private install() {
    if (this.askAgain?.()) return
    this._root.stopAskingBeforeUnload()
    this._root.desktopApi?.quitAndInstall().catch(this.handleDesktopUpdateError)
    localStorage.setItem(TRIED_VERSION_KEY, this.oUpdate!.version) // last: a full store must not keep it from being installed
  }

  @bind @log() handleDesktopUpdateError() {
    this.isDownloading = false
    this.isDownloaded = false
    this._root.startAskingBeforeUnload()
    this.setShowPreinstallMessage(false)
    this.setError(true)
    const { oUpdate } = this
    if (oUpdate?.type !== AppUpdateType.Silent) return
    // The next connection may have begun it anew.
    void this.whenAllowed(oUpdate, () => this.isDownloading || this.showSilentUpdate(oUpdate))
  }

  /** From now on people are asked. */
  private showSilentUpdate(update: AppUpdate) {
    this.stopWaiting?.()
    sessionStorage.setItem(TRIED_VERSION_KEY, update.version)
    this.setUpdate({ ...update, type: AppUpdateType.Mandatory })
  }

  @actionBound @log('value') setUpdate(value: AppUpdate | null) {
    this.oUpdate = value
  }
  @actionBound @log('value') setUpdateAccepted(value: boolean) {
    this.oUpdateAccepted = value
  }
  @actionBound @log('value') setPostponed(value: boolean) {
    this.oPostponed = value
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
