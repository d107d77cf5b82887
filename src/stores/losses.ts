import { reaction, when } from 'mobx'
import { Environment } from 'src/core/environment'
import { AuthMode } from './auth/auth-mode'
import { isDelivery } from './jobs/job-rules'
import type { RootStore } from './root-store'
import type { SessionStore } from './session/session-store'
import type { UpdatesStore } from './updates-store'

export type Losses = {
  /** Messages that have not been sent. */
  messages: number
  /** Messages that stay on this device, and leave it only once their sender is here again. */
  waiting: number
  /** Names of own devices that still wait for copies of what ends here. */
  uncopied: string
  /** A message is just being written, or recorded. */
  hasDraft: boolean
  /** Somebody is talked to, or kept waiting. */
  hasCall: boolean
}

type Session = Pick<
  SessionStore,
  'callManagerStore' | 'communicationStore' | 'editorStore' | 'isGuest' | 'jobsManagerStore'
>

const hasDraft = ({ editorStore }: Session) =>
  !editorStore.cIsEmpty || editorStore.cHasLoadingTasks || editorStore.oActiveMediaRecorderType !== null

const hasCall = ({ callManagerStore }: Session) => callManagerStore.cCallsList.some(({ cIsIncoming }) => !cIsIncoming)

/** In the browser a session's data end with it. Elsewhere a guest's do: nobody gets the same name again. */
const endsWithData = ({ isGuest }: Session) => Environment.isWeb || isGuest

/** What another own device has left to this one, or has taken over from it, is not lost: that device has it. */
function getUnsentIds({ jobsManagerStore, communicationStore }: Session): Set<string> {
  jobsManagerStore.registry.observeJobs()
  const jobs = [...jobsManagerStore.pendingChannels.values()].flatMap(channel => [...channel.jobs.values()])
  return new Set([
    // What the composer has back counts as a draft.
    ...communicationStore.cUnsentQmails.flatMap(qmail =>
      qmail === communicationStore.returned.oInComposer ? [] : qmail.id,
    ),
    ...jobs.flatMap(job => (isDelivery(job) && !job.deviceId && !job.takenBy ? job.messageId : [])),
  ])
}

/** What is gone for good when these sessions end now, by themselves or with the app; and what has to wait. */
export function findLosses(sessions: Iterable<Session>): Losses {
  const ending = [...sessions]
  const count = (isCounted: (session: Session) => boolean) =>
    ending.filter(isCounted).reduce((sum, session) => sum + getUnsentIds(session).size, 0)
  return {
    messages: count(endsWithData),
    waiting: count(session => !endsWithData(session)),
    uncopied: ending
      .flatMap(session => (endsWithData(session) ? session.jobsManagerStore.findUncopied({}) : []))
      .join(', '),
    hasDraft: ending.some(hasDraft),
    hasCall: ending.some(hasCall),
  }
}

/** Whether closing the app is worth a question. Of a guest all goes, also what was sent and received. */
export const losesAnything = (sessions: readonly Session[]) =>
  sessions.some(({ isGuest }) => isGuest) || Object.values(findLosses(sessions)).some(Boolean)

/** Longer than it takes to sign out all users of a ward's computer, unless the back end hangs. */
const ENDING_PATIENCE_MS = 10_000

/**
 * Whether the desktop app's window stays open, though somebody closes it: until they have answered what they would lose, or
 * for as long as users are just being signed out. Until then their saved logins are good, and the next start would bring
 * them back to whoever is there.
 */
export function keepsWindow({
  sessionsStore,
  setQuitPrompt,
  quitApp,
}: Pick<RootStore, 'sessionsStore' | 'setQuitPrompt' | 'quitApp'>): boolean {
  const asks = () => {
    const hasQuestion = losesAnything([...sessionsStore.oSessions.values()])
    if (hasQuestion) setQuitPrompt(true)
    return hasQuestion
  }
  if (!sessionsStore.oEnding) return asks()
  when(() => !sessionsStore.oEnding, { timeout: ENDING_PATIENCE_MS })
    .catch(() => undefined)
    .then(() => (asks() ? undefined : quitApp()))
    .catch(error => console.error('The window stays open:', error))
  return true
}

/** What only has to wait goes on afterwards. */
const mayInterrupt = (session: Session & Pick<SessionStore, 'chatStore' | 'viewerStore'>) =>
  !endsWithData(session) &&
  !hasDraft(session) &&
  !session.viewerStore.board.oPart?.cHasMarks &&
  !session.chatStore._chatFileSaveStore.oRunningSaves &&
  !session.callManagerStore.cCallsList.length &&
  !session.communicationStore.oSendingQueue.length // just being stored

/** Somebody would have to begin again, or the server would believe in a login that nobody has. */
function isSigningIn({ oAuthStore }: Pick<RootStore, 'oAuthStore'>): boolean {
  if (!oAuthStore) return false
  const { cBusy, oCodeRequired, oGuestCaptcha, _anonRlStore } = oAuthStore.loginStore
  const hasCaptcha = oGuestCaptcha !== null || _anonRlStore.oRlCaptcha !== null
  return oAuthStore.oAuthMode !== AuthMode.Login || cBusy || oCodeRequired || hasCaptcha
}

type Root = Pick<RootStore, 'notificationsStore' | 'oAuthStore' | 'sessionsStore'>

/** Whether the app may start anew without a question. A notice, as why a session has ended, would go unread. */
const mayRestart = (root: Root) =>
  !root.sessionsStore.oEnding &&
  !root.notificationsStore.firstError &&
  !isSigningIn(root) &&
  [...root.sessionsStore.oSessions.values()].every(mayInterrupt)

/** So long a picture or a recording that somebody has saved may be on its way to the disk: nobody hears of its end. */
const SAVING_MS = 60_000
/** Between two steps, as from a solved captcha to the login, nothing seems to go on. */
const STEP_MS = 300

/**
 * Goes on once the app may start anew; the desktop app, which ends for it, only a while after the last press. Answers what
 * gives it up.
 */
export function whenRestartable(root: Root, goOn: () => void): () => void {
  const { isDesktopApp } = Environment
  let isFree = false
  let timer: ReturnType<typeof setTimeout> | undefined
  const wait = () => {
    clearTimeout(timer)
    if (isFree) timer = setTimeout(() => (end(), goOn()), isDesktopApp ? SAVING_MS : STEP_MS)
  }
  const presses = new AbortController()
  for (const press of isDesktopApp ? ['pointerdown', 'keydown'] : []) {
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
