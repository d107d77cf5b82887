import { toWallClock } from 'src/core/language/formatters'
import { DeliverStatus, MessageType } from 'src/core/records/message-enums'
import { CallHistoryEventType } from 'src/core/records/record-enums'
import type { TimeZone } from 'src/core/time/time-zones'
import type { MessageRecord, ReceiverStatus } from 'src/storage/records'
import type { CallParticipants } from './message-people'

const DAY_MS = 86_400_000

const dayFormats = new Map<string, Intl.DateTimeFormat>()

/** Making one takes longer than drawing a message. */
function getDayFormat(language: string): Intl.DateTimeFormat {
  const options = { weekday: 'long', day: 'numeric', month: 'long', year: 'numeric', timeZone: 'UTC' } as const
  const format = dayFormats.get(language) ?? new Intl.DateTimeFormat(language, options)
  dayFormats.set(language, format)
  return format
}

/** The head over the messages of a day, in the user's time zone; a translation key for today. */
export function getDayTitle(createdAt: number, now: number, timezone: TimeZone, language: string): string {
  // The same clock as the times under it show.
  const [created, present] = [createdAt, now].map(time => toWallClock(time, timezone).getTime())
  if (!createdAt || Number.isNaN(created)) return ''
  if (Math.floor(created / DAY_MS) === Math.floor(present / DAY_MS)) return 'content.descriptions.today_title'
  return getDayFormat(language).format(created)
}

/** As it is stored: the first delivery counts, and nothing that is heard later undoes it. */
export function mergeReceiverStatus(known: ReceiverStatus, news: ReceiverStatus): ReceiverStatus {
  const times = [known.deliverTime, news.deliverTime].filter(time => time !== undefined)
  return { ...known, ...news, ...(times.length && { deliverTime: Math.min(...times), deliverStatus: null }) }
}

type State = {
  message: Pick<MessageRecord, 'type' | 'cDuration'>
  isOutgoing: boolean
  /** The person that the open chat is with; null elsewhere. */
  partnerId: string | null
  statuses: ReadonlyMap<string, ReceiverStatus>
  participants: CallParticipants
  hasAllFiles: boolean
  isAccepted: boolean
}

/** In a chat with one person only that person counts. */
const getStatuses = ({ partnerId, statuses }: Pick<State, 'partnerId' | 'statuses'>): ReceiverStatus[] =>
  partnerId ? [statuses.get(partnerId) ?? {}] : [...statuses.values()]

export const isDelegated = (state: Pick<State, 'partnerId' | 'statuses'>) =>
  getStatuses(state).some(({ deliverStatus, deliverTime }) => deliverStatus === DeliverStatus.Delegated && !deliverTime)

export const isFailed = (state: Pick<State, 'partnerId' | 'statuses'>) =>
  getStatuses(state).some(({ deliverStatus }) => deliverStatus === DeliverStatus.Failed)

export const isUnknown = (state: Pick<State, 'partnerId' | 'statuses'>) =>
  getStatuses(state).some(({ deliverStatus }) => deliverStatus === DeliverStatus.Unknown)

/** Whether nothing is left to happen with a message. */
export function isCompleted(state: State): boolean {
  const { message, isOutgoing, partnerId, participants, hasAllFiles, isAccepted } = state
  switch (message.type) {
    case MessageType.Call:
      if (!partnerId || !isOutgoing) return !!message.cDuration
      return !!participants.get(partnerId)?.history.some(({ type }) => type === CallHistoryEventType.Start)
    case MessageType.Editor:
      return isOutgoing ? getStatuses(state).every(({ deliverTime }) => !!deliverTime) : hasAllFiles
    case MessageType.ComAccess:
      return isAccepted
    default:
      return false
  }
}
