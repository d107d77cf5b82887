import { actionBound, computed, observable, observableRef } from 'mobx'
import { RestApi } from 'src/api/rest-api'
import { type ApiResult, describeFailure, type RestData, RestDataType, SERVER_ERROR_MIN_CODE } from 'src/api/rest-core'
import { BaseStore } from 'src/core/base/base-store'
import { bind, log } from 'src/core/base/decorators'
import type { RootStore } from '../root-store'

const WRONG_ANGLE_CODE = 400
const TOKEN_REFUSED_CODE = 404

type RlCaptcha = { id: string; captchaImageUrl: string; showIncorrectAnswerMsg: boolean }

/**
 * What the back end asks of people without an account: a picture to turn upright, and the token won with it. Each form
 * that needs one owns a store of its own.
 */
export class AnonRlStore extends BaseStore {
  @observable accessor oProcessing = false
  @observable accessor oRlToken: string | null = null
  @observableRef accessor oRlCaptcha: RlCaptcha | null = null

  constructor(readonly _root: RootStore) {
    super('AnonRl')
  }

  @computed get cAnonRlRestData(): RestData | null {
    return this.oRlToken ? { ...this._root.settingsStore.cPublicRestData, token: this.oRlToken } : null
  }

  @computed get cPrivateAnonRlRestData(): RestData | null {
    const restData = this._root.sessionsStore.cActiveSession?.cPrivateRestData
    if (!this.oRlToken || !restData?.access) return null
    const access = { ...restData.access, anonRlToken: this.oRlToken }
    return { ...restData, type: RestDataType.PrivateAnonRl, access }
  }

  /** Shows nothing when it fails; the answer tells callers why. */
  @bind @log() async requestCaptcha(): Promise<ApiResult> {
    const before = this.oRlCaptcha
    this.setProcessing(true)
    const result = await RestApi.createAnonRlCaptcha(this._root.settingsStore.cPublicRestData)
    this.setProcessing(false)
    // Nobody wants another picture once the captcha has been closed.
    if (result.success && this.oRlCaptcha === before) {
      const { id, captcha_image_url: captchaImageUrl } = result.data
      this.setRlCaptcha({ id, captchaImageUrl, showIncorrectAnswerMsg: before?.showIncorrectAnswerMsg ?? false })
    }
    return result
  }

  @bind @log() cancelCaptchaRequest() {
    this.setRlCaptcha(null)
    this.setProcessing(false) // nobody waits for what is still on its way
  }

  @bind @log('answer') async confirmCaptcha(answer: number) {
    const captcha = this.oRlCaptcha
    if (!captcha) return
    this.setProcessing(true)
    const result = await RestApi.confirmAnonRlCaptcha(captcha.id, answer, this._root.settingsStore.cPublicRestData)
    this.setProcessing(false)
    if (this.oRlCaptcha !== captcha) return // closed meanwhile
    if (result.success) {
      this.setRlToken(result.data.token)
      this.setRlCaptcha(null)
    } else if (result.code === WRONG_ANGLE_CODE) this.setRlCaptcha({ ...captcha, showIncorrectAnswerMsg: true })
    else if (result.code && result.code > WRONG_ANGLE_CODE && result.code < SERVER_ERROR_MIN_CODE)
      await this.replaceCaptcha()
    else this.report(result)
  }

  /** False when the token was refused: the caller stops, and a new captcha opens. */
  @bind @log() validateRlResponse({ code }: ApiResult): boolean {
    if (code !== TOKEN_REFUSED_CODE) return true
    // Several calls may be refused together: the picture must not change while somebody turns it.
    if (!this.oRlCaptcha && !this.oProcessing) void this.replaceCaptcha()
    return false
  }

  /** No form has asked for this picture, so none says why it can't be had. */
  private async replaceCaptcha() {
    this.report(await this.requestCaptcha())
  }

  private report(result: ApiResult) {
    for (const error of describeFailure(result)) BaseStore.emitError({ ...error, flash: true })
  }

  @actionBound @log('value') setProcessing(value: boolean) {
    this.oProcessing = value
  }
  @actionBound @log() setRlToken(value: string | null) {
    this.oRlToken = value
  }
  @actionBound @log('value') setRlCaptcha(value: RlCaptcha | null) {
    this.oRlCaptcha = value
  }
}
