import { accountHandlers } from './account'
import { deviceHandlers } from './devices'
import { directoryHandlers } from './directory'
import { guestHandlers } from './guests'
import type { Handler } from './handler'
import { messageHandlers } from './messages'
import { registrationHandlers } from './registration'
import type { EndpointKey } from './requests'
import { signInHandlers } from './sign-in'

/** What answers each call of the request table; the compiler misses any that is missing. */
export const HANDLERS: { [K in EndpointKey]: Handler<K> } = {
  ...signInHandlers,
  ...guestHandlers,
  ...registrationHandlers,
  ...accountHandlers,
  ...directoryHandlers,
  ...deviceHandlers,
  ...messageHandlers,
}
