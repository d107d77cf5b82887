import { actionBound, observableRef } from 'mobx'
import { RestApi } from 'src/api/rest-api'
import { describeFailure } from 'src/api/rest-core'
import { BaseStore } from 'src/core/base/base-store'
import { bind, log } from 'src/core/base/decorators'
import { Environment } from 'src/core/environment/environment'
import { isUserId, validateUserId } from 'src/core/accounts/user-id'
import type { RootStore } from '../root-store'
import { INVITE_PARAMS_QUERY_KEY, type LinkParams } from './app-links'
import { type FindAccount, type LinkValues, readLinkFields, type UrlFields, type UrlValidateError } from './link-fields'

/** Takes the link out of the page's address: a reload doesn't open it again. */
function forgetLink() {
  const address = new URL(location.href)
  if (!address.searchParams.has(INVITE_PARAMS_QUERY_KEY)) return
  address.searchParams.delete(INVITE_PARAMS_QUERY_KEY)
  history.replaceState(history.state, '', address)
}

/** Reads one link and keeps what it says, or what is wrong with it. */
export abstract class UrlParserStore extends BaseStore {
  /** Null until the link has been read without an error. */
  @observableRef accessor oValues: LinkValues | null = null
  @observableRef accessor oValidateErrors: readonly UrlValidateError[] = []

  constructor(
    readonly _root: RootStore,
    readonly decryptedParams: LinkParams,
    debugName: string,
  ) {
    super(debugName)
  }

  /** What is wrong with the link as a whole. */
  protected findErrors(_values: LinkValues): UrlValidateError[] {
    return []
  }

  protected async read(fields: UrlFields) {
    const { values, errors } = await readLinkFields(this.decryptedParams, fields, this.lookUp)
    if (this.destroyed) return
    const found = [...errors, ...this.findErrors(values)]
    if (found.length) this.setValidateErrors(found)
    else this.setValues(values)
  }

  /** What is no id can't have an account: nothing is asked then. */
  private readonly lookUp: FindAccount = async id => {
    if (!isUserId(id) || !validateUserId(id)) return false
    const result = await RestApi.isUserExists(id, this._root.settingsStore.cPublicRestData)
    return result.success ? result.data.exists : describeFailure(result)[0]
  }

  @bind override destroy() {
    if (this.destroyed) return
    super.destroy()
    if (Environment.isWeb) forgetLink()
  }

  @actionBound @log() setValues(value: LinkValues) {
    this.oValues = value
  }
  @actionBound @log() setValidateErrors(value: readonly UrlValidateError[]) {
    this.oValidateErrors = value
  }
}
