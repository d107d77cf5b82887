import { when } from 'mobx'
import { Environment } from 'src/core/environment/environment'
import { isDelivery } from './jobs/job-rules'
import type { RootStore } from './root-store'
import type { SessionStore } from './session/session-store'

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

export type Session = Pick<
  SessionStore,
  'callManagerStore' | 'communicationStore' | 'editorStore' | 'isGuest' | 'jobsManagerStore'
>

export const hasDraft = ({ editorStore }: Session) =>
  !editorStore.cIsEmpty || editorStore.cHasLoadingTasks || editorStore.oActiveMediaRecorderType !== null

const hasCall = ({ callManagerStore }: Session) => callManagerStore.cCallsList.some(({ cIsIncoming }) => !cIsIncoming)

/** In the browser a session's data end with it. Elsewhere a guest's do: nobody gets the same name again. */
export const endsWithData = ({ isGuest }: Session) => Environment.isWeb || isGuest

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
