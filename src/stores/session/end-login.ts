import { RestApi } from 'src/api/rest-api'
import type { RestData } from 'src/api/rest-core'
import { isGuestId } from 'src/core/accounts/user-id'
import { endGuestLogin } from './guest-names'

/** At the server: the token is void from then on. */
export const endLogin = (userId: string, restData: RestData) =>
  isGuestId(userId) ? endGuestLogin(userId, restData) : RestApi.userLogout(userId, restData)

/** A token that the server gave out and no session uses. */
export const endUnusedLogin = (userId: string, token: string, restData: RestData) =>
  endLogin(userId, { ...restData, type: 'Private', access: { token } })
