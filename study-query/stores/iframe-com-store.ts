/*
 * Exchanges messages with the parent window: it announces the page, passes on what the user picks,
 * and applies the user, language and theme that the host sends back to the other stores. Incoming
 * messages go through handleMessage, which checks where they come from and picks a handler by
 * type. Enciphering and deciphering are requests with an answer: request files a promise under a
 * fresh id, and settle finishes it when a message with that id arrives, unless the timeout came
 * first.
 */
import { bind } from 'src/core/base/decorators'
import { Language } from 'src/core/language/languages'
import {
  type Credentials,
  type CredentialsFailure,
  type CredentialsPayload,
  IframeQidoMessageIn,
  IframeQidoMessageOut,
  type OpenStudyPayload,
  type PayloadsIn,
  type PayloadsOut,
  type SelectContactPayload,
} from 'src/core/study-search/messages'
import { QidoBaseStore } from './qido-base-store'
import type { QidoRootStore } from './qido-root-store'
import { QidoStorage } from './qido-storage'

type PendingAsyncMessage = {
  resolve(credentials: Credentials): void
  reject(error: Error): void
  timer: ReturnType<typeof setTimeout>
}
/**
 * Mapped over the whole enum, so a new incoming type doesn't compile until it has a handler.
 */
type Handlers = { [Type in IframeQidoMessageIn]: (payload: PayloadsIn[Type]) => void }

const ASYNC_MESSAGE_TIMEOUT_MS = 10_000

/** The page's end of the messages between it and the window around it. */
export class IframeComStore extends QidoBaseStore {
  private readonly pendingAsyncMessages = new Map<string, PendingAsyncMessage>()
  private readonly handlers: Handlers
  /**
   * Assigned while introduced is being initialised, because a promise runs its executor at once.
   */
  private tellIntroduced!: () => void
  /** The host has said who works here, in which language and colours. */
  readonly introduced = new Promise<void>(resolve => (this.tellIntroduced = resolve))

  constructor(rootStore: Pick<QidoRootStore, 'settingsStore' | 'themeStore' | 'pacsStore'>) {
    super()
    const { settingsStore, themeStore, pacsStore } = rootStore
    this.handlers = {
      [IframeQidoMessageIn.UpdateEnvironment]: ({ isWeb }) => {
        QidoStorage.setIsWeb(isWeb)
        settingsStore.init()
      },
      // The host tells all searches whenever one opens: only a change of the user touches what is shown here.
      [IframeQidoMessageIn.UpdateUserId]: ({ userId }) => {
        // Done for an unchanged user too: pacsStore also remembers failed decryptions, and these
        // get another try now.
        pacsStore.forgetCredentials()
        if (userId !== settingsStore.userId) settingsStore.initializePacsServers(userId)
      },
      [IframeQidoMessageIn.UpdateLanguage]: ({ language }) => {
        // The type of the payload is only a promise of the sender; an unknown code leaves the
        // language as it is.
        const known = Object.values(Language).find(code => code === language)
        if (known) settingsStore.setInterfaceLanguage(known)
      },
      [IframeQidoMessageIn.UpdateTheme]: ({ darkMode, color }) => {
        settingsStore.setDarkMode(darkMode)
        if (color) themeStore.assignCustomColor(color)
        // The theme counts as the end of the introduction: introduced resolves here without a look
        // at whether user and language have come. Further calls have no effect.
        this.tellIntroduced()
      },
      [IframeQidoMessageIn.EncryptCredentials]: this.settle,
      [IframeQidoMessageIn.DecryptCredentials]: this.settle,
    }
    window.addEventListener('message', this.handleMessage)
    // Comes after the handlers and the listener are in place, so that no reply to it is missed.
    this.init()
  }

  @bind init() {
    this.sendMessageToParent(IframeQidoMessageOut.Init)
  }

  @bind selectContact(payload: SelectContactPayload) {
    this.sendMessageToParent(IframeQidoMessageOut.SelectContact, payload)
  }

  @bind openStudy(payload: OpenStudyPayload) {
    this.sendMessageToParent(IframeQidoMessageOut.OpenStudy, payload)
  }

  @bind encryptCredentials(credentials: Credentials) {
    return this.request(IframeQidoMessageOut.EncryptCredentials, credentials)
  }

  @bind decryptCredentials(credentials: Credentials) {
    return this.request(IframeQidoMessageOut.DecryptCredentials, credentials)
  }

  /** The app's own origin is also the page's. */
  @bind sendMessageToParent<Type extends IframeQidoMessageOut>(type: Type, payload?: PayloadsOut[Type]) {
    // A page that isn't embedded is its own parent and sends nothing; a request made there ends by
    // its timeout.
    if (window.parent !== window) window.parent.postMessage({ type, payload }, location.origin)
  }

  @bind handleMessage({ source, origin, data }: MessageEvent) {
    // On a page opened by itself the parent is the window, so its own messages are ruled out
    // separately.
    if (source !== window.parent || source === window || origin !== location.origin) return
    const { type, payload } = (data ?? {}) as { type?: IframeQidoMessageIn; payload?: never }
    // Looks at own keys only; a type such as "toString" would otherwise find an inherited
    // function.
    if (!type || !Object.hasOwn(this.handlers, type)) return
    try {
      this.handlers[type](payload as never)
    } catch (error) {
      console.error('Error handling iframe message:', error)
    }
  }

  destroy() {
    super.destroy()
    // Works because handleMessage is bound once: removal needs the same function that was added.
    window.removeEventListener('message', this.handleMessage)
  }

  private request(
    type: IframeQidoMessageOut.EncryptCredentials | IframeQidoMessageOut.DecryptCredentials,
    { username, password }: Credentials,
  ) {
    return new Promise<Credentials>((resolve, reject) => {
      // Several requests may be open at once, and the id lets their answers come in any order.
      const requestId = crypto.randomUUID()
      const timer = setTimeout(() => {
        this.pendingAsyncMessages.delete(requestId)
        reject(new Error('Async iframe message timed out'))
      }, ASYNC_MESSAGE_TIMEOUT_MS)
      this.pendingAsyncMessages.set(requestId, { resolve, reject, timer })
      this.sendMessageToParent(type, { requestId, username, password })
    })
  }

  @bind private settle(answer: CredentialsPayload | CredentialsFailure) {
    const pending = this.pendingAsyncMessages.get(answer.requestId)
    // An answer after the timeout, or a second one to the same request, finds no entry and is
    // dropped.
    if (!pending) return
    clearTimeout(pending.timer)
    this.pendingAsyncMessages.delete(answer.requestId)
    // The presence of the key marks a failure, whatever its value.
    if ('isFailed' in answer) pending.reject(new Error('The host cannot read it'))
    else pending.resolve({ username: answer.username, password: answer.password })
  }
}
