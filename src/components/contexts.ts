import { createContext, useContext } from 'react'
import type { PanelId } from 'src/core/base/panel-id'
import type { AuthStore } from 'src/stores/auth/auth-store'
import type { CallStore } from 'src/stores/calls/call-store'
import type { MessageFileViewModel } from 'src/stores/chat/message-file-view-model'
import type { MessageViewModel } from 'src/stores/chat/message-view-model'
import type { DevicesStore } from 'src/stores/devices/devices-store'
import type { MediaDevicesChoice } from 'src/stores/media/devices-choice'
import type { LocalInputDevicesStore } from 'src/stores/media/local-input-devices-store'
import type { RootStore } from 'src/stores/root-store'
import type { SearchManager } from 'src/stores/search/search-manager'
import type { SessionStore } from 'src/stores/session/session-store'

export const RootContext = createContext<RootStore | null>(null)

/** The session that this part of the window belongs to; absent where nobody is signed in. */
export const SessionContext = createContext<SessionStore | null>(null)

/** The panel around a component; absent outside panels. */
export const PanelContext = createContext<PanelId | null>(null)

/** The choice of devices for one recording; it leaves the settings of the session alone. */
export const LocalInputDevicesContext = createContext<LocalInputDevicesStore | null>(null)

/** The call that the components around it show. */
export const CallContext = createContext<CallStore | null>(null)

/** What the search components around a component show and change. */
export const SearchContext = createContext<SearchManager | null>(null)

/** The state of the sign-in forms around a component. */
export const AuthStoreContext = createContext<AuthStore | null>(null)

/** The message that the components around it show. */
export const MessageContext = createContext<MessageViewModel | null>(null)

/** The message that stands before it in the chat; absent for the first, and outside the chat. */
export const PreviousMessageContext = createContext<MessageViewModel | null>(null)

/** The file of a message that its tile shows. */
export const MessageFileContext = createContext<MessageFileViewModel | null>(null)

/** The root store; the page renders nothing that could ask before it is there. */
export function useRoot(): RootStore {
  return useContext(RootContext)!
}

/** The session around a component; only for what stands inside one. */
export function useSession(): SessionStore {
  return useContext(SessionContext)!
}

/** Camera and microphone for what a component records or shows: those of one recording, or the session's. */
export function useDevicesChoice(): MediaDevicesChoice {
  const session = useContext(SessionContext)
  return useContext(LocalInputDevicesContext) ?? session!.userSettingsStore
}

/** The state of the sign-in forms around a component; only for what stands inside them. */
export function useAuth(): AuthStore {
  return useContext(AuthStoreContext)!
}

/** The call around a component; only for what stands inside one. */
export function useCall(): CallStore {
  return useContext(CallContext)!
}

/** The search around a component; only for what stands inside one. */
export function useSearch(): SearchManager {
  return useContext(SearchContext)!
}

/** The devices of the session around a component; only where there is a user, not a guest. */
export function useDevices(): DevicesStore {
  return useSession().devicesStore!
}

/** The message around a component; only for what stands inside one. */
export function useMessage(): MessageViewModel {
  return useContext(MessageContext)!
}

/** The file whose tile is around a component; only for what stands inside one. */
export function useMessageFile(): MessageFileViewModel {
  return useContext(MessageFileContext)!
}
