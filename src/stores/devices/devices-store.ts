import { actionBound, computed, observable, observableRef, reaction } from 'mobx'
import { RestApi } from 'src/api/rest-api'
import type { ApiResult } from 'src/api/rest-core'
import { BaseStore } from 'src/core/base/base-store'
import { bind, log } from 'src/core/base/decorators'
import { codeOf, NOTIFICATION_STATUS_CODES, NotificationStatus } from 'src/core/device/device-facts'
import { Environment } from 'src/core/environment/environment'
import { PushNotifications, type PushTokens } from 'src/core/plugins/push-notifications'
import { pickRetryWait } from 'src/core/concurrency/retry-wait'
import { TimerRegistry } from 'src/core/time/timer-registry'
import { Adapters } from 'src/storage/adapters'
import type { Device } from 'src/storage/records'
import type { RootStore } from '../root-store'
import { reportFailure } from '../report-failure'
import { SOCKET_REGISTRATION_RETRY } from '../session/socket-registration'
import type { SessionStore } from '../session/session-store'
import { CODE_STEPS, DeviceAction, type DeviceActionRequest, NEXT_STEPS } from './device-actions'
import { changeDevice, type DeviceChanges, type DevicesById, findRoles } from './device-roles'

const LAST_ONLINE_CHECK_PERIOD_MS = 24 * 3_600_000
const LAST_ONLINE_CHECK_TIMER_MS = 3_600_000
const WEB_DEVICE_DELETION_DELAY_MS = 120_000

/** The devices of one user: which are online, what each one does for the others, and what their owner changes. */
export class DevicesStore extends BaseStore {
  @observableRef accessor oDevices: DevicesById = new Map()
  @observableRef accessor oOnlineDevices: readonly string[] = []
  @observableRef accessor oDeviceAction: DeviceActionRequest | null = null
  @observable accessor oProcessing = false
  @observable accessor oShowLocationWarn = false

  wasDeviceDeleted = false
  wasLocationWarnShowed = false
  private readonly lastOnlineCheckTimer: ReturnType<typeof setInterval>
  private runningRequests = 0
  private listRun = 0
  private listTimer?: ReturnType<typeof setTimeout>
  private recreationRun = 0

  constructor(
    readonly _root: RootStore,
    readonly _session: SessionStore,
    /** This device is to be offered copies of the user's messages. */
    private readonly askSyncDevice: boolean,
  ) {
    super('Devices')
    this.setupReactions(
      reaction(() => this.cCurrentDevice, this.handleCurrentDeviceChanged),
      reaction(
        () => _session.oRegisteredToSocket,
        registered => void this.handleRegistrationChanged(registered),
      ),
    )
    this.lastOnlineCheckTimer = setInterval(this.handleLastOnlineCheck, LAST_ONLINE_CHECK_TIMER_MS)
    window.addEventListener('focus', this.handleLastOnlineCheck)
  }

  @computed private get cRoles() {
    return findRoles([...this.oDevices.values()], Environment.deviceId)
  }
  @computed get cCurrentDevice(): Device | null {
    return this.cRoles.current
  }
  @computed get cIsCurrentDeviceTransmitter(): boolean {
    return this.cRoles.isTransmitter
  }
  @computed get cMyTransmitDevice(): Device | null {
    return this.cRoles.transmitDevice
  }
  @computed get cMyOnlineTransmitDevice(): Device | null {
    const { cMyTransmitDevice: device } = this
    return device && this.oOnlineDevices.includes(device.deviceId) ? device : null
  }
  @computed get cOtherSyncDevices(): readonly Device[] {
    return this.cRoles.syncDevices
  }
  @computed get cReceiveNotification(): boolean {
    return this.cCurrentDevice?.notificationStatus === NotificationStatus.AutoEnabled
  }

  @bind @log() async initialize(): Promise<void> {
    if (this.askSyncDevice && !this._session.oShouldRemoveDevice) this.offerSync()
    await this.getDevices()
  }

  private offerSync() {
    this.updateDeviceAction({ type: DeviceAction.SyncInform, deviceId: Environment.deviceId })
  }

  private async process<T>(work: () => Promise<T>): Promise<T> {
    this.setProcessing(++this.runningRequests > 0)
    try {
      return await work()
    } finally {
      this.setProcessing(--this.runningRequests > 0)
    }
  }

  private report(result: ApiResult) {
    if (!this.destroyed) reportFailure(result)
  }

  /** True when the back end did it; else the user has been told why not. */
  private send(request: () => Promise<ApiResult>): Promise<boolean> {
    return this.process(async () => {
      const result = await request()
      this.report(result)
      return result.success
    })
  }

  private get restData() {
    return this._session.cPrivateRestData
  }

  /** Without the right list nothing is copied to new devices: whatever fails is tried again, and told once. */
  @bind @log() async getDevices(failures = 0): Promise<void> {
    clearTimeout(this.listTimer)
    const run = ++this.listRun
    const result = await this.process(() => RestApi.getDevices(this.restData))
    // A newer list is on its way. While there is none this one counts: a start would go on without any.
    if (run !== this.listRun && (!result.success || this.oDevices.size)) return
    if (result.success) return this.setListedDevices(result.data.map(Adapters.Rest.getAdaptedDevice))
    if (!failures) this.report(result)
    const { delayMs, jitterMs } = SOCKET_REGISTRATION_RETRY
    const wait = pickRetryWait(failures, delayMs, jitterMs)
    if (!this.destroyed) this.listTimer = setTimeout(() => void this.getDevices(failures + 1), wait)
  }

  @bind @log('request') updateDeviceAction(request: DeviceActionRequest) {
    const { type, deviceId } = request
    if (type === DeviceAction.DisableSync) {
      void this.changeAfter(() => RestApi.deviceDisableSync(deviceId, this.restData), deviceId, {
        isSyncEnabled: false,
      })
      return
    }
    const requestCode = CODE_STEPS[type]?.requestCode
    if (requestCode) void this.send(() => requestCode(this.restData))
    this.setDeviceAction(request)
  }

  /** `value` is the code of a step that asks for one, or the new name. */
  @bind @log() async confirmDeviceAction(value?: string): Promise<void> {
    const action = this.oDeviceAction
    if (!action) return
    const { type, deviceId } = action
    const next = NEXT_STEPS[type]
    if (next) return this.updateDeviceAction({ type: next, deviceId })

    const step = CODE_STEPS[type]
    if (step && value) {
      if (!(await this.send(() => step.confirm(deviceId, value, this.restData)))) return
      this.setDevices(step.change(this.oDevices, deviceId))
      if (this.oDeviceAction !== action) return // the user has gone on to something else
    }
    this.closeDeviceAction()

    if (type === DeviceAction.RemoveWarning) {
      if (this._session.oShouldRemoveDevice) await this.removeCreateDevice(deviceId)
      else await this.changeAfter(() => RestApi.removeDevice(deviceId, this.restData), deviceId, null)
    } else if (type === DeviceAction.UnblockWarning) {
      await this.changeAfter(() => RestApi.deviceUnblock(deviceId, this.restData), deviceId, { isBlocked: false })
    } else if (type === DeviceAction.Rename && value) {
      await this.changeAfter(() => RestApi.updateDeviceName(deviceId, value, this.restData), deviceId, { name: value })
    }
  }

  @bind @log() closeDeviceAction() {
    this.setDeviceAction(null)
    this._session.setAskSyncDevice(false)
  }

  private async changeAfter(request: () => Promise<ApiResult>, deviceId: string, changes: DeviceChanges | null) {
    if (await this.send(request)) this.updateLocalDevice(deviceId, changes)
  }

  /** Makes room for this device, as the sign-in asked for it. */
  @bind @log('deviceId') async removeCreateDevice(deviceId: string): Promise<void> {
    const isDone = await this.process(
      async () =>
        (await this.send(() => RestApi.removeDevice(deviceId, this.restData))) &&
        (await this.send(() => RestApi.userCreateDevice(this.restData))),
    )
    if (this.destroyed) return
    if (!isDone) return this.endSession()
    this._session.setShouldRemoveDevice(false)
    if (this.askSyncDevice) this.offerSync()
    await this.getDevices() // nobody tells a session of changes before it is registered
  }

  /** Without room for this device there is no sign-in. */
  @bind @log() closeRemoveDeviceModal() {
    void this.endSession()
  }

  private endSession() {
    return this._root.sessionsStore.removeSession(this._session.userId)
  }

  @bind @log('status') async updateNotificationStatus(status: NotificationStatus) {
    const code = codeOf(NOTIFICATION_STATUS_CODES, status)!
    const result = await this.tryOnCurrent({ notificationStatus: status }, () =>
      RestApi.updateNotificationStatus(code, this.restData),
    )
    if (result) this.report(result)
  }

  /** Once a day, at the first hour or look at the window after that. */
  @bind @log() handleLastOnlineCheck() {
    const { cCurrentDevice } = this
    const isDue = cCurrentDevice && Date.now() >= cCurrentDevice.lastOnlineCheck + LAST_ONLINE_CHECK_PERIOD_MS
    if (isDue) void this.updateLastOnlineCheck()
  }

  private async updateLastOnlineCheck() {
    const result = await this.tryOnCurrent({ lastOnlineCheck: Date.now() }, () =>
      RestApi.userUpdateDeviceLastOnlineCheck(this.restData),
    )
    // Nobody has asked for it: that there is no connection is no news.
    if (!this.destroyed) result?.errors.forEach(BaseStore.emitError)
  }

  /** Shows the change at once, and takes it back when the back end didn't make it. */
  private async tryOnCurrent(changes: DeviceChanges, request: () => Promise<ApiResult>): Promise<ApiResult | null> {
    const before = this.cCurrentDevice
    if (!before) return null
    this.updateLocalDevice(before.deviceId, changes)
    const result = await request()
    if (!result.success) {
      const names = Object.keys(changes) as (keyof DeviceChanges)[]
      this.updateLocalDevice(before.deviceId, Object.fromEntries(names.map(name => [name, before[name]])))
    }
    return result
  }

  private get deletionTimer() {
    return `BROWSER_USER_DEVICE_DELETION_TIMER-${this._session.userId}`
  }

  /** The back end forgets a browser that stays away. */
  @bind private async handleRegistrationChanged(registered: boolean) {
    if (!registered) {
      this.setOnlineDevices([]) // as with everybody else, nothing is known until the server speaks again
      if (!Environment.isWeb) return
      const noteDeletion = () => void (this.wasDeviceDeleted = true)
      TimerRegistry.timeout(this.deletionTimer, noteDeletion, WEB_DEVICE_DELETION_DELAY_MS)
      return
    }
    TimerRegistry.remove(this.deletionTimer)
    // A phone's browser may sleep without noticing how long it was away.
    const isForgotten = this.wasDeviceDeleted || (Environment.isWeb && Environment.isMobileOs)
    if (isForgotten && !(await this.recreateDevice())) return
    await this.getDevices() // what changed until now was told to nobody
  }

  /** False while this browser has no device, or never gets one again. */
  @bind @log() async recreateDevice(): Promise<boolean> {
    const run = ++this.recreationRun
    const isCurrent = () => run === this.recreationRun && !this.destroyed && this._session.oRegisteredToSocket
    // Ending the session of a browser deletes its data: only a refusal is a reason for it.
    const retry = { ...SOCKET_REGISTRATION_RETRY, shouldContinue: isCurrent }
    const result = await RestApi.userCreateBrowserDevice({ ...this.restData, retry })
    if (!isCurrent()) return false // the next registration tries again
    this.wasDeviceDeleted = false
    if (result.success) return true
    this.report(result)
    await this.endSession()
    return false
  }

  @bind private handleCurrentDeviceChanged(device: Device | null) {
    if (!device || device.country || this.wasLocationWarnShowed) return
    this.wasLocationWarnShowed = true
    this.setShowLocationWarn(true)
  }

  @bind @log() closeShowLocationWarn() {
    this.setShowLocationWarn(false)
  }

  /** What push messages reach this phone by. */
  @bind @log() async getToken(): Promise<PushTokens | null> {
    if (!Environment.isMobileApp) return null
    const {
      success,
      token = null,
      oldToken = null,
      voipToken = null,
      oldVoipToken = null,
    } = await PushNotifications.getToken()
    return success ? { token, oldToken, voipToken, oldVoipToken } : null
  }

  @bind @log() async tokenUpdatedOnBackend(token: string | null, voipToken: string | null) {
    if (!Environment.isMobileApp) return
    await PushNotifications.tokenUpdatedOnBackend({ token, voipToken }).catch(error =>
      console.error('PushNotifications: tokenUpdatedOnBackend failed', error),
    )
  }

  @bind @log('deviceId', 'online') updateDeviceStatus(deviceId: string, online: boolean) {
    const others = this.oOnlineDevices.filter(id => id !== deviceId)
    this.setOnlineDevices(online ? [...others, deviceId] : others)
  }

  @bind
  @log('deviceId', 'changes')
  updateLocalDevice(deviceId: string, changes: DeviceChanges | null) {
    this.setDevices(changeDevice(this.oDevices, deviceId, changes))
  }

  @bind @log() setListedDevices(devices: readonly Device[]) {
    this.setDevices(new Map(devices.map(device => [device.deviceId, device])))
  }

  @bind destroy() {
    super.destroy()
    TimerRegistry.remove(this.deletionTimer)
    clearInterval(this.lastOnlineCheckTimer)
    clearTimeout(this.listTimer)
    window.removeEventListener('focus', this.handleLastOnlineCheck)
  }

  @actionBound private setDevices(value: DevicesById) {
    this.oDevices = value
  }
  @actionBound @log('value') setOnlineDevices(value: readonly string[]) {
    this.oOnlineDevices = value
  }
  @actionBound @log('value') setDeviceAction(value: DeviceActionRequest | null) {
    this.oDeviceAction = value
  }
  @actionBound private setProcessing(value: boolean) {
    this.oProcessing = value
  }
  @actionBound private setShowLocationWarn(value: boolean) {
    this.oShowLocationWarn = value
  }
}
