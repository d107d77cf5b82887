/*
 * Holds the settings of one session and turns them into what calls and prompts need: sound
 * outputs, media constraints, and whether new legal documents await acceptance. Values live in the
 * inherited fields; a storage helper loads them and keeps later changes, while reactions set up in
 * the constructor tie some settings to the clock, to each other and to the call credentials.
 * `initSettingsFromStorage` has to run before the settings count as initialized. Methods that
 * involve the server either set the value first and restore it on failure, or wait for the reply
 * before changing anything.
 */
import { actionBound, computed, reaction } from 'mobx'
import { RestApi } from 'src/api/rest-api'
import { PRESET_THEMES, THEME_COLORS } from 'src/core/theme/appearance'
import { bind, log } from 'src/core/base/decorators'
import { Environment } from 'src/core/environment/environment'
import { FetchedPart } from 'src/core/loading/fetched-part'
import type { Language } from 'src/core/language/languages'
import type { CameraFramerate, CameraResolution } from 'src/core/media/media-enums'
import { getNow } from 'src/core/time/now'
import { PushNotifications } from 'src/core/plugins/push-notifications'
import type { ListType } from 'src/core/records/record-enums'
import { DEFAULT_MEDIA_DEVICE_ID, type SoundConfig, SoundOutputType } from 'src/core/media/sound-config'
import { getLocalTimezone } from 'src/core/time/time-zones'
import {
  changeCameraSettings,
  getAudioConstraints,
  getCameraSettings,
  getChosenVideoConstraints,
  getFirstCamera,
} from '../media/devices-choice'
import { warmUpWebRTC } from '../media/warm-up-webrtc'
import { reportFailure } from '../report-failure'
import type { RootStore } from '../root-store'
import { LIST_TYPES } from '../selection/participants'
import type { SessionStore } from '../session/session-store'
import { getDeviceIdByLabel, getDeviceLabelById } from './device-labels'
import { UserSettingsFieldsStore } from './user-setting-fields'
import { type CameraSettings, getInitialUserSettings, type UserSetting, type UserSettingValues } from './user-settings'
import { UserSettingsStorage } from './user-settings-storage'

/** Choosing a region without its country would find nothing. */
export function toggleFilter(filters: readonly string[], filter: string): string[] {
  if (!filters.includes(filter)) {
    // Toggling 'region' on in ['city'] gives ['city', 'region', 'country']. If 'country' is there
    // already, only 'region' is added, so no name appears twice.
    const added = filter === 'region' && !filters.includes('country') ? [filter, 'country'] : [filter]
    return [...filters, ...added]
  }
  // The same rule in reverse: removing 'country' takes 'region' along, so ['country', 'region',
  // 'city'] becomes ['city']. Removing 'region' leaves 'country' in place.
  const removed = filter === 'country' ? [filter, 'region'] : [filter]
  return filters.filter(name => !removed.includes(name))
}

/** One signed-in user's preferences, and what follows from them for sound and video. */
export class UserSettingsStore extends UserSettingsFieldsStore {
  static readonly getDeviceLabelById = getDeviceLabelById
  static readonly getDeviceIdByLabel = getDeviceIdByLabel

  readonly _root: RootStore
  readonly _session: SessionStore
  private readonly storage: UserSettingsStorage
  private isSwitchingTwoFactor = false
  /** What can stand behind the user in calls. */
  readonly backgrounds = new FetchedPart(async () => {
    // Imported on demand, so the module for backgrounds isn't loaded just because the settings
    // are.
    const { BackgroundsStore } = await import('../media/backgrounds-store')
    return new BackgroundsStore(this._session)
  })

  constructor(session: SessionStore) {
    const root = session._root
    // `this` can't be touched before `super` returns, hence the local `root`. The language comes
    // after the spread so that it replaces the initial one: until stored settings are applied, the
    // user keeps the language of the public settings.
    super('UserSettings', {
      ...getInitialUserSettings(Environment),
      InterfaceLanguage: root.settingsStore.oPublicInterfaceLanguage,
    })
    this._root = root
    this._session = session
    // A function rather than an object, so that each call reads the device lists as they are then,
    // not as they were at construction.
    const devices = () => ({
      SelectedMicrophone: root.inputDevicesStore.oMicrophones,
      SelectedCamera: root.inputDevicesStore.oCameras,
      SelectedSpeaker: root.soundsStore.oSpeakers,
    })
    this.storage = new UserSettingsStorage(this, devices, session.db)
    // Besides storing changes, these reactions follow the device's time zone, switch manual
    // forwarding off once all its user ids are blank, and warm up WebRTC. A MobX reaction doesn't
    // run its effect on creation, only when the watched value changes later.
    this.setupReactions(
      ...this.storage.keepChanges(),
      reaction(
        () => getLocalTimezone(new Date(getNow())),
        timezone => {
          if (this.oAutoSetTimezone) this.setTimezone(timezone)
        },
      ),
      reaction(
        () => this.oDicomBridgeInboxManualForwardUserIds,
        ids => ids.some(Boolean) || this.setDicomBridgeInboxManualForwardEnabled(false),
      ),
      reaction(
        () => this.oTurnCredentials,
        credentials => {
          if (!credentials || root.rtcWarmUp) return
          // The flag sits on the root store, so the warm-up runs once for all sessions sharing
          // that root, even when credentials are renewed.
          root.rtcWarmUp = true
          void warmUpWebRTC(credentials.username, credentials.password)
        },
      ),
    )
  }

  protected override assign<K extends UserSetting>(name: K, value: UserSettingValues[K]) {
    if (name === 'SelectedListTypes') {
      const chosen = value as readonly ListType[]
      // Filtering the full list instead of the chosen one gives a fixed order and drops duplicates
      // and unknown types. If the list is A, B, C, then choosing C, A, C stores A, C.
      return super.assign(
        'SelectedListTypes',
        LIST_TYPES.filter(type => chosen.includes(type)),
      )
    }
    super.assign(name, value)
    // Switching the option on takes effect at once; the reaction in the constructor would wait for
    // the zone to change. Switching it off keeps the last zone.
    if (name === 'AutoSetTimezone' && value) this.setTimezone(getLocalTimezone())
  }

  @bind @log() async initSettingsFromStorage() {
    // Somebody whose settings can't be read works with the defaults.
    await this.storage.load().catch(error => console.error('User settings:', error))
    // Stored values are applied in table order, with `Timezone` after `AutoSetTimezone`, so a zone
    // saved elsewhere can replace the device's. It is set again here, before the settings count as
    // initialized.
    if (this.oAutoSetTimezone) this.setTimezone(getLocalTimezone())
    this.setInitialized(true)
    // Not awaited: a slow or failing background doesn't hold up the settings.
    this.renewBackground().catch(error => console.error('Backgrounds:', error))
  }

  private async renewBackground() {
    const stored = this.oVideoModificator
    if (stored?.type !== 'BackgroundReplace') return
    const renewed = await (await this.backgrounds.use()).renew(stored)
    // The user may have picked another background during the wait. The renewed one is applied only
    // if the setting still holds the very object that was renewed.
    if (this.oVideoModificator === stored) this.setVideoModificator(renewed)
  }

  @computed get cActiveCameraSettings(): CameraSettings {
    return getCameraSettings(this, this._root.inputDevicesStore)
  }

  @computed get cActiveAudioConstraints() {
    return getAudioConstraints(this.oSelectedMicrophone)
  }

  /** Null: there is no camera. */
  @computed get cActiveVideoConstraints() {
    return getChosenVideoConstraints(this, this._root.inputDevicesStore)
  }

  private get firstCamera() {
    return getFirstCamera(this._root.inputDevicesStore)
  }

  @computed get cSingleDeviceSoundConfig(): SoundConfig {
    const id = this.oSelectedSpeaker
    // A specific device needs browser support and an id other than the default one. No choice, the
    // default id, or a missing sink API all end in the default output.
    return Environment.isAudioSinkSupported && id && id !== DEFAULT_MEDIA_DEVICE_ID
      ? { type: SoundOutputType.Device, deviceId: id }
      : { type: SoundOutputType.Default }
  }

  @computed get cMultiDeviceSoundConfig(): SoundConfig {
    // Using all speakers outranks the selected one. Without sink support both configurations come
    // out as the default output.
    return Environment.isAudioSinkSupported && this.oUseAllSpeakers
      ? { type: SoundOutputType.AllDevices }
      : this.cSingleDeviceSoundConfig
  }

  @computed get cShouldAcceptNewTerms(): boolean {
    return isNewer(this.documents?.term?.id, this.oTermsAndConditionsId)
  }

  @computed get cShouldAcceptNewPrivacyPolicy(): boolean {
    return isNewer(this.documents?.policy?.id, this.oPrivacyPolicyId)
  }

  private get documents() {
    // The documents depend on the interface language. Where a language has none, both checks above
    // yield false.
    return this._root.settingsStore.oTermsAndPolicies[this.oInterfaceLanguage]
  }

  @bind @log('filter') toggleFavoriteContactsFilter(filter: string) {
    this.setFavoriteContactsFilters(toggleFilter(this.oFavoriteContactsFilters, filter))
  }

  @actionBound @log('resolution') updateCameraResolution(resolution: CameraResolution) {
    this.updateCameraSettings({ resolution })
  }

  @actionBound @log('framerate') updateCameraFramerate(framerate: CameraFramerate) {
    this.updateCameraSettings({ framerate })
  }

  private updateCameraSettings(change: Partial<CameraSettings>) {
    const changed = changeCameraSettings(this, change)
    // An empty result means there is nothing to store, and the settings stay as they are.
    if (changed) this.setCamerasSettings(changed)
  }

  /** Tells the users of one device apart from the first moment. */
  @actionBound @log() assignDefaultTheme() {
    // The remainder wraps around when there are more sessions than themes: with 5 themes, 7
    // sessions give index 2.
    const theme = PRESET_THEMES[this._root.sessionsStore.oSessions.size % PRESET_THEMES.length]
    this.setColorTheme({ color: THEME_COLORS[theme], theme })
  }

  @bind @log('value') updateInterfaceLanguage(value: Language) {
    this.setInterfaceLanguage(value)
    // The language is already changed in the app, so a failed update for push notifications is
    // ignored.
    if (Environment.isMobileApp) PushNotifications.updateLanguage({ language: value }).catch(() => undefined)
  }

  @bind
  @log('value')
  async userSetCommunicationWithConsent(value: boolean) {
    const previous = this.oCommunicationWithConsent
    // Shown at once, before the server answers; a refusal brings the previous value back.
    this.setCommunicationWithConsent(value)
    const result = await RestApi.updateMyCommunicationWithConsent(value, this._session.cPrivateRestData)
    if (result.success) return
    this.setCommunicationWithConsent(previous)
    reportFailure(result)
  }

  @bind @log('value') async updateTwoFactorAuth(value: boolean) {
    // Switched again, it would mail another code, and the first would be worthless.
    if (this.isSwitchingTwoFactor) return
    this.isSwitchingTwoFactor = true
    const previous = this.oTwoFactorAuth
    // The two directions differ. From off to on, the setting changes at once and is undone on
    // failure. From on to off, it stays on here, and only `confirmDisableTwoFactorAuth` clears it.
    const isSwitchingOff = previous && !value
    if (!isSwitchingOff) this.setTwoFactorAuth(value)
    const result = await RestApi.update2FA(value, this._session.cPrivateRestData)
    this.isSwitchingTwoFactor = false
    if (result.success) {
      // It stays on until the code that the server has mailed is confirmed.
      if (isSwitchingOff) this.setShowTwoFactorAuthDisableModal(true)
      return
    }
    if (!isSwitchingOff) this.setTwoFactorAuth(previous)
    reportFailure(result)
  }

  @bind @log() async confirmDisableTwoFactorAuth(code: string) {
    if (this.oTwoFactorAuthConfirmationBusy) return
    this.setTwoFactorAuthConfirmationBusy(true)
    const result = await RestApi.confirmDisable2FA(code, this._session.cPrivateRestData)
    // A rejected code leaves the dialog open and the setting on, so another code can be entered.
    if (result.success) {
      this.setTwoFactorAuth(false)
      this.setShowTwoFactorAuthDisableModal(false)
    } else reportFailure(result)
    this.setTwoFactorAuthConfirmationBusy(false)
  }

  @actionBound @log() cancelDisableTwoFactorAuth() {
    this.setShowTwoFactorAuthDisableModal(false)
    this.setTwoFactorAuthConfirmationBusy(false)
  }

  /** Accepts the current terms or the current privacy policy; the other one stays as it was accepted. */
  @bind @log('isTerms') async updateTermsAgreement(isTerms: boolean): Promise<boolean> {
    const { cTermsAndConditionsDocument: terms, cPrivacyPolicyDocument: policy } = this._root.settingsStore
    if (!terms) return false
    const accepted = this._session.oUserRemoteData?.attributes
    // The request carries both ids, so the document not being accepted goes along with the id
    // accepted earlier. Accepting terms 'T2' with policy 'P1' accepted before sends 'T2' and 'P1'.
    const termId = isTerms ? terms.id : accepted?.term_id?.value
    const policyId = isTerms ? accepted?.privacy_policy_id?.value : policy?.id
    // If the other document was never accepted, nothing is sent or reported, and the caller just
    // gets false.
    if (!termId || !policyId) return false
    const { userId, cPrivateRestData } = this._session
    const result = await RestApi.updateLegalAgreement(userId, termId, policyId, cPrivateRestData)
    if (result.success) await this._session.updateUserData()
    else reportFailure(result)
    return result.success
  }

  /** Otherwise a call begins with the choice of devices. */
  @bind @log() areDevicesReadyForCom(): boolean {
    if (Environment.isMobileOs) return true
    const { oCameras } = this._root.inputDevicesStore
    // Without any camera there is nothing to choose. With one, the selected id must be among the
    // present cameras, so an unplugged choice isn't ready. Microphone and speaker only have to be
    // chosen.
    const isCameraReady = !this.firstCamera || Boolean(this.oSelectedCamera && oCameras[this.oSelectedCamera])
    return isCameraReady && Boolean(this.oSelectedMicrophone && this.oSelectedSpeaker)
  }

  @actionBound @log() selectDefaultDevices() {
    if (Environment.isMobileOs) return
    // Fills gaps only and leaves existing choices alone. A camera is taken from the list, while
    // microphone and speaker get the general default id.
    if (!this.oSelectedCamera && this.firstCamera) this.setSelectedCamera(this.firstCamera)
    if (!this.oSelectedMicrophone) this.setSelectedMicrophone(DEFAULT_MEDIA_DEVICE_ID)
    if (!this.oSelectedSpeaker) this.setSelectedSpeaker(DEFAULT_MEDIA_DEVICE_ID)
  }

  getCameraLabelById = (id: string | null) => getDeviceLabelById(this._root.inputDevicesStore.oCameras, id)
  getMicrophoneLabelById = (id: string | null) => getDeviceLabelById(this._root.inputDevicesStore.oMicrophones, id)
  getSpeakerLabelById = (id: string | null) => getDeviceLabelById(this._root.soundsStore.oSpeakers, id)
  getCameraIdByLabel = (label: string | null) => getDeviceIdByLabel(this._root.inputDevicesStore.oCameras, label)
  getMicrophoneIdByLabel = (label: string | null) =>
    getDeviceIdByLabel(this._root.inputDevicesStore.oMicrophones, label)
  getSpeakerIdByLabel = (label: string | null) => getDeviceIdByLabel(this._root.soundsStore.oSpeakers, label)
}

/**
 * Any difference counts, not just a higher id. Both sides are compared as strings, so 12 and '12'
 * are equal, and 13 against '12' is true. If either is missing the answer is false, so somebody
 * who never accepted anything isn't covered here.
 */
const isNewer = (current: string | number | undefined, accepted: string | null) =>
  Boolean(current && accepted) && String(current) !== String(accepted)
