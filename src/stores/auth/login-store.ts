/*
 * Takes a name and password, a mailed code or a guest's captcha to the back end and turns a good
 * answer into a session of `sessionsStore`. Public methods turn away callers while `cBusy` holds,
 * then hand their request to `work`, which keeps the busy flag and the error queue. Password and
 * code requests carry the token won in `_anonRlStore`; guests solve a picture tied to their
 * reserved name instead. People can leave while an answer is on its way, so what was open before
 * the wait is compared with what is open after it, and `createSession` gets an `isWanted` to ask
 * the same.
 */
import { actionBound, computed, observable, observableRef } from 'mobx'
import type { SignedIn } from 'src/api/bodies'
import { RestApi } from 'src/api/rest-api'
import { describeFailure } from 'src/api/rest-core'
import { BaseStore } from 'src/core/base/base-store'
import { bind, log } from 'src/core/base/decorators'
import { describeException } from 'src/core/failures/describe-exception'
import { releaseGuestName, reserveGuestName } from '../session/guest-names'
import { generateSuffix } from '../links/guest-name'
import type { RootStore } from '../root-store'
import { AnonRlStore } from './anon-rl-store'
import { AuthMode } from './auth-mode'
import type { AuthStore } from './auth-store'

/** A guest name that the back end keeps free while its captcha is open. */
type GuestCaptcha = {
  name: string
  /** The name as sent: it may carry a suffix. */
  formattedName: string
  /**
   * The reservation's key: it is sent to change the picture, to confirm the answer and to release
   * the name.
   */
  uuid: string
  imageId: string
  imageUrl: string
}

/** Signing in with a name and a password, with a mailed code, or as a guest. */
export class LoginStore extends BaseStore {
  readonly _anonRlStore: AnonRlStore
  /** The reservation that has become a guest's account: from then on the name belongs to that. */
  private enteredAs: string | null = null

  @observable accessor oBusy = false
  /**
   * A new picture puts a new object here, even for the same name. Comparing references therefore
   * tells whether the captcha seen before a wait is still the open one.
   */
  @observableRef accessor oGuestCaptcha: GuestCaptcha | null = null
  @observable accessor oCodeRequired = false
  /** Both are kept for the mailed code only. */
  @observable accessor oUsername = ''
  @observable accessor oPassword = ''
  /**
   * In lower case, as `trackFailedAttempt` compares it.
   */
  @observable accessor oFailedAttemptsUsername = ''
  @observable accessor oFailedAttemptsCount = 0
  @observable accessor oShowAccountMightLockedModal = false
  @observable accessor oShouldRetryLogin = false

  constructor(
    readonly _root: RootStore,
    readonly _authStore: AuthStore,
  ) {
    super('Login')
    this._anonRlStore = new AnonRlStore(_root)
  }

  /**
   * Captcha requests don't pass through `work`, so `oBusy` alone would miss them.
   */
  @computed get cBusy(): boolean {
    return this.oBusy || this._anonRlStore.oProcessing
  }

  /** One request at a time, on an empty error queue. */
  private async work(request: () => Promise<void>) {
    this.setErrors(new Map())
    // Nobody is turned away here: callers have to check `cBusy` before they call.
    this.setBusy(true)
    try {
      await request()
    } catch (error) {
      this.addError(describeException(error))
    } finally {
      // Runs after early returns and exceptions too. A flag left standing would block every way of
      // signing in.
      this.setBusy(false)
    }
  }

  /** Without a solved captcha it asks for one; the form submits itself again afterwards. */
  @bind @log('username') async loginUser(username: string, password: string) {
    if (this.cBusy) return
    const access = this._anonRlStore.cAnonRlRestData
    if (!access) return this.askForCaptcha()
    await this.work(async () => {
      const result = await RestApi.userLogin(username, password, access)
      // A refused token has already made the captcha store fetch a new picture, so nothing is
      // added to the errors here.
      if (!this._anonRlStore.validateRlResponse(result)) return
      if (result.success) {
        // No session yet: the name and password are kept, because the code is sent together with
        // them.
        if (result.data.code_required) this.openCodeStep(username, password)
        else await this.openSession(result.data, username, password, () => !this.destroyed)
        return
      }
      const errors = describeFailure(result)
      const details = BaseStore.getErrorsDetails(errors)
      // The account waits for its code. The register store must know the name before the panel
      // turns to the confirmation.
      if (details.includes('pending')) {
        const registerStore = await this._authStore.registerStore.use()
        registerStore.setActiveUsername(username)
        this._authStore.setAuthMode(AuthMode.Confirm)
      }
      if (details.includes('locked')) {
        const supportStore = await this._authStore.supportStore.use()
        supportStore.setLockedAccountUsername(username)
      }
      // These two have their own places to go on, so the form lists no error for them.
      if (details.includes('pending') || details.includes('locked')) return
      // Nothing else brings an account closer to being locked.
      if (details.includes('wrong_credentials')) this.trackFailedAttempt(username)
      // The attempt has been counted by now. With a limit of 3, the first two wrong passwords list
      // their error and the third opens the modal in its place; other failures are listed either
      // way.
      if (!this.oShowAccountMightLockedModal || !details.includes('wrong_credentials')) this.addErrors(errors)
    })
  }

  /** Also for another picture. */
  @bind @log() async askForCaptcha() {
    this.setErrors(new Map())
    this.addErrors(describeFailure(await this._anonRlStore.requestCaptcha()))
  }

  /**
   * `isWanted` is a function, not a value, because the answer can change while the session is
   * being made.
   */
  private openSession(data: SignedIn, username: string, password: string, isWanted: () => boolean) {
    return this._root.sessionsStore.createSession({
      userId: data.id,
      token: data.token,
      shouldRemoveDevice: data.should_remove_device,
      askSyncDevice: data.ask_sync_device,
      username,
      password,
      firstLogin: data.first_login,
      isWanted,
    })
  }

  /**
   * One action for all three, so no observer sees the code step without its name and password.
   */
  @actionBound private openCodeStep(username: string, password: string) {
    this.oUsername = username
    this.oPassword = password
    this.oCodeRequired = true
  }

  @actionBound @log('username') trackFailedAttempt(username: string) {
    const name = username.toLowerCase()
    // Compares with the old name, so it has to come before the next assignment. "Anna" and then
    // "anna" count 1 and 2; "ben" after that starts at 1 again.
    this.oFailedAttemptsCount = name === this.oFailedAttemptsUsername ? this.oFailedAttemptsCount + 1 : 1
    this.oFailedAttemptsUsername = name
    const { maxLoginAttempts } = this._root.settingsStore.oGeneralSettings
    if (this.oFailedAttemptsCount >= maxLoginAttempts) this.setShowAccountMightLockedModal(true)
  }

  @bind @log() async verifyTwoFactorAuth(code: string) {
    const access = this._anonRlStore.cAnonRlRestData
    if (this.cBusy || !this.oCodeRequired || !access) return
    // Copied before the wait, since `resetTwoFactorAuth` may empty both fields meanwhile.
    const { oUsername: username, oPassword: password } = this
    await this.work(async () => {
      const result = await RestApi.verifyTwoFactorAuth(username, password, code, access)
      if (!this._anonRlStore.validateRlResponse(result)) return
      if (!result.success) return this.addErrors(describeFailure(result))
      // Leaving the code step clears `oCodeRequired`, which makes a session still being opened
      // unwanted. A refused token or a wrong code returns earlier and keeps the step open for
      // another try.
      await this.openSession(result.data, username, password, () => !this.destroyed && this.oCodeRequired)
      this.resetTwoFactorAuth()
    })
  }

  @actionBound @log() resetTwoFactorAuth() {
    this.oCodeRequired = false
    this.oUsername = ''
    this.oPassword = ''
    this._authStore.setAuthMode(AuthMode.Login)
  }

  @bind @log('name') async openGuestCaptcha(name: string) {
    if (this.cBusy) return
    const needsSuffix = this._root.oUrlParserManagerStore.oUrlComParserStore?.cRequestName
    // The suffix is made once. Later pictures send the stored `formattedName`, or they would ask
    // for a different name than the one reserved.
    await this.reserveGuestName(name, needsSuffix ? name + generateSuffix() : name)
  }

  @bind @log() async updateGuestCaptchaImage() {
    const captcha = this.oGuestCaptcha
    if (!this.cBusy && captcha) await this.reserveGuestName(captcha.name, captcha.formattedName, captcha.uuid)
  }

  /** `reservation` keeps the name and changes the picture. */
  private reserveGuestName(name: string, formattedName: string, reservation?: string) {
    const before = this.oGuestCaptcha
    return this.work(async () => {
      const { cPublicRestData } = this._root.settingsStore
      const result = await reserveGuestName(formattedName, cPublicRestData, reservation)
      if (!result.success) return this.addErrors(describeFailure(result))
      const { uuid, image } = result.data.attributes
      // The captcha was closed or replaced during the wait. Nobody will use this reservation, so
      // the name is given back at once.
      if (this.destroyed || this.oGuestCaptcha !== before) {
        await releaseGuestName(uuid, cPublicRestData)
        return
      }
      this.setGuestCaptcha({ name, formattedName, uuid, imageId: image.id, imageUrl: image.url })
    })
  }

  @bind @log('answer') async confirmGuestCaptcha(answer: number) {
    const captcha = this.oGuestCaptcha
    if (this.cBusy || !captcha) return
    const { uuid, formattedName, imageId, name } = captcha
    await this.work(async () => {
      const { cPublicRestData } = this._root.settingsStore
      const isWanted = () => !this.destroyed && this.oGuestCaptcha === captcha
      const result = await RestApi.guestConfirm(uuid, formattedName, answer, imageId, cPublicRestData)
      // Whoever has closed the captcha isn't told that its answer was wrong.
      if (!result.success) return isWanted() ? this.addErrors(describeFailure(result)) : undefined
      // Must come before the session is made: a guest who goes back during that wait calls
      // `closeGuestCaptcha`, which would otherwise release a name that an account now holds.
      this.enteredAs = uuid
      const { id: userId, attributes } = result.data
      const guestData = { uuid, expiration: attributes.token_expiration * 1000, name }
      const { token } = attributes
      await this._root.sessionsStore.createSession({ userId, token, guestData, firstLogin: true, isWanted })
      this.setGuestCaptcha(null)
    })
  }

  /** Also while its answer is on the way: the guest has gone back then. */
  @bind @log() async closeGuestCaptcha() {
    const captcha = this.oGuestCaptcha
    if (!captcha) return
    // Cleared before the request goes out, so answers that arrive during the release already find
    // the captcha gone.
    this.setGuestCaptcha(null)
    if (captcha.uuid !== this.enteredAs) await releaseGuestName(captcha.uuid, this._root.settingsStore.cPublicRestData)
  }

  @bind override destroy() {
    // Not awaited, as `destroy` is synchronous; the release finishes on its own.
    void this.closeGuestCaptcha()
    this._anonRlStore.destroy()
    super.destroy()
  }

  @actionBound @log('value') setBusy(value: boolean) {
    this.oBusy = value
  }
  @actionBound @log('value') setGuestCaptcha(value: GuestCaptcha | null) {
    this.oGuestCaptcha = value
  }
  @actionBound @log('value') setShowAccountMightLockedModal(value: boolean) {
    this.oShowAccountMightLockedModal = value
  }
  @actionBound @log('value') setShouldRetryLogin(value: boolean) {
    this.oShouldRetryLogin = value
  }
}
