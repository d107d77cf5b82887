import { reaction } from 'mobx'
import { Environment } from 'src/core/environment/environment'
import { isSigningIn } from './auth/is-signing-in'
import { endsWithData, hasDraft, type Session } from './losses'
import type { RootStore } from './root-store'
import type { SessionStore } from './session/session-store'
import type { UpdatesStore } from './updates-store'

/** What only has to wait goes on afterwards. Images would have to be found again, also those behind another panel. */
const mayInterrupt = (
  session: Session & Pick<SessionStore, 'chatStore' | 'oCompanyAdmin' | 'oMyProfile' | 'viewerStore'>,
) =>
  !endsWithData(session) &&
  !hasDraft(session) &&
  !session.oMyProfile?.isChanged &&
  !session.oCompanyAdmin?.oActiveChildAccount?.editor.isChanged &&
  !session.viewerStore.oSrcList.length &&
  !session.chatStore._chatFileSaveStore.oRunningSaves &&
  !session.callManagerStore.cCallsList.length &&
  !session.communicationStore.oSendingQueue.length // just being stored

type Root = Pick<RootStore, 'notificationsStore' | 'oAuthStore' | 'sessionsStore'>

/** Whether the app may start anew without a question. A notice, as why a session has ended, would go unread. */
const mayRestart = (root: Root) =>
  !root.sessionsStore.oEnding &&
  !root.notificationsStore.firstError &&
  !isSigningIn(root) &&
  [...root.sessionsStore.oSessions.values()].every(mayInterrupt)

/** So long somebody may read or listen without a press. What they have saved is on the disk by then: nobody hears of its end. */
const IDLE_MS = 10 * 60_000
/** Between two steps, as from a solved captcha to the login, nothing seems to go on. */
const STEP_MS = 300

/** The page of a tab would begin anew, without what somebody has entered there. What they press in it, nobody hears here. */
const isInTab = ({ sessionsStore }: Root) =>
  [...sessionsStore.oSessions.values()].some(({ navigatorsStore }) =>
    navigatorsStore.oTabs.some(({ element }) => element === document.activeElement),
  )

/**
 * Goes on once the app may start anew; the desktop app, which ends for it, only a while after somebody was last at it.
 * Answers what gives it up.
 */
export function whenRestartable(root: Root, goOn: () => unknown): () => void {
  const { isDesktopApp } = Environment
  let isFree = false
  let timer: ReturnType<typeof setTimeout> | undefined
  const wait = () => {
    clearTimeout(timer)
    if (isFree) timer = setTimeout(finish, isDesktopApp ? IDLE_MS : STEP_MS)
  }
  const finish = () => {
    if (isInTab(root)) return wait()
    end()
    goOn()
  }
  const presses = new AbortController()
  // A recording that plays is listened to.
  for (const press of isDesktopApp ? ['pointerdown', 'pointermove', 'keydown', 'wheel', 'timeupdate'] : []) {
    addEventListener(press, wait, { capture: true, signal: presses.signal })
  }
  const update = (free: boolean) => {
    isFree = free
    wait()
  }
  const stop = reaction(() => mayRestart(root), update, { fireImmediately: true })
  const end = () => {
    clearTimeout(timer)
    presses.abort()
    stop()
  }
  return end
}

/** What has been written, and that there are marks on images. */
const listWork = ({ sessionsStore }: Pick<RootStore, 'sessionsStore'>) =>
  [...sessionsStore.oSessions].flatMap(([id, { editorStore, viewerStore }]) => {
    editorStore.updateContent() // what was added a moment ago stands only in the field
    return [
      ...(editorStore.cIsEmpty ? [] : [`${id}: ${editorStore.oContent}`]),
      ...(viewerStore.board.oPart?.cHasMarks ? [`${id} has marks`] : []),
    ]
  })

/**
 * Somebody accepts an update, and with it the loss of what is there now. Answers what asks them anew, and says so, where they
 * have written or drawn something since, as during a call.
 */
export function watchWork(updates: UpdatesStore): () => boolean {
  const known = new Set(listWork(updates._root))
  return () => {
    const asks = updates.oUpdateAccepted && listWork(updates._root).some(work => !known.has(work))
    if (asks) {
      updates.isDownloaded = true
      updates.setShowPreinstallMessage(false)
      updates.setPostponed(false)
      updates.setUpdateAccepted(false)
    }
    return asks
  }
}
