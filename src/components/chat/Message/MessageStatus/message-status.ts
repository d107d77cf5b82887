/*
 * Chooses the text and the icons that stand for the state of a message, from plain facts and
 * without any store. Texts come from a table by type and direction, whose rows are tried from top
 * to bottom; icons come from a separate switch that looks at fewer facts. getMessageStatus joins
 * the two, and being unread overrides the text but not the icon.
 */
import type { IconName } from 'src/components/UI/Icon/Icon'
import type { TextKey } from 'src/core/language/i18n'
import { ComAccessStage, MessageType } from 'src/core/records/message-enums'
import type { Arrival } from '../use-arrival'

export type MessageFacts = {
  type: MessageType
  isOutgoing: boolean
  isRead: boolean
  /** Answers or passes on another message. */
  isLinking: boolean
  completed: boolean
  declined: boolean
  delegated: boolean
  sending: boolean
  failed: boolean
  unknown: boolean
  receiving: boolean
  /** The missing files will not come any more. */
  lost: boolean
  /**
   * Read for ComAccess messages only.
   */
  stage: ComAccessStage | null
}

/** `lowerIcon`: the sign has two halves. */
type MessageStatusLook = { tooltip?: TextKey; icon?: IconName; lowerIcon?: IconName }

/**
 * Each of these is also the name of a boolean in MessageFacts, which lets a row of the table be
 * tested as facts[state].
 */
type State = 'completed' | 'declined' | 'delegated' | 'sending' | 'failed' | 'unknown' | 'receiving' | 'lost'

export const ARRIVAL_TEXTS = {
  arriving: 'tooltips.receiving_in_qmail',
  missing: 'tooltips.pending_in_qmail',
  lost: 'tooltips.lost_in_qmail',
} as const satisfies Record<Arrival, TextKey>

/** The first state that applies counts; the last text stands for all others. */
const TOOLTIPS: Partial<Record<MessageType, Record<'out' | 'in', readonly [State | null, TextKey][]>>> = {
  [MessageType.Call]: {
    out: [
      ['completed', 'tooltips.completed_out_call'],
      ['declined', 'tooltips.declined_out_call'],
      [null, 'tooltips.uncompleted_out_call'],
    ],
    in: [
      ['completed', 'tooltips.completed_in_call'],
      ['declined', 'tooltips.declined_in_call'],
      [null, 'tooltips.missed_in_call'],
    ],
  },
  [MessageType.Editor]: {
    out: [
      ['completed', 'tooltips.completed_out_qmail'],
      ['delegated', 'tooltips.delegated_out_qmail'],
      ['sending', 'tooltips.sending_out_qmail'],
      ['failed', 'tooltips.failed_out_qmail'],
      ['unknown', 'tooltips.unknown_out_qmail'],
      [null, 'tooltips.pending_out_qmail'],
    ],
    in: [
      ['completed', 'tooltips.completed_in_qmail'],
      ['receiving', ARRIVAL_TEXTS.arriving],
      ['lost', ARRIVAL_TEXTS.lost],
      [null, ARRIVAL_TEXTS.missing],
    ],
  },
}

function getIcons({ type, isOutgoing, isLinking, declined, delegated, stage }: MessageFacts): MessageStatusLook {
  switch (type) {
    case MessageType.Call:
      if (isOutgoing) return { icon: 'outCall' }
      // Looks at declined alone, so even a completed call shows as missed here when it is also
      // declined.
      return { icon: declined ? 'missedCall' : 'inCall' }
    case MessageType.Editor:
      // Comes before the direction, so a delegated message has the sign of two halves either way.
      // Only the lower half tells whether it links to another message.
      if (delegated) {
        const lowerIcon = isLinking ? 'paperPlaneFavDeviceDownHistory' : 'paperPlaneFavDeviceDown'
        return { icon: 'paperPlaneFavDeviceUp', lowerIcon }
      }
      if (isOutgoing) return { icon: isLinking ? 'paperPlane2History' : 'paperPlane' }
      return { icon: isLinking ? 'paperPlaneReceiverHistory' : 'paperPlaneReceiver' }
    case MessageType.ComAccess:
      return { icon: stage === ComAccessStage.Accepted ? 'lockInactiveDisabled' : 'hand' }
    default:
      return {}
  }
}

export function getMessageStatus(facts: MessageFacts): MessageStatusLook {
  // A type missing from the table has no rows and thus no text of its own.
  const rows = TOOLTIPS[facts.type]?.[facts.isOutgoing ? 'out' : 'in']
  // A null state always matches and stands last, so a type in the table always gets a text. An
  // incoming message that is both completed and receiving stops at 'completed', the earlier row.
  const row = rows?.find(([state]) => !state || facts[state])
  return { ...getIcons(facts), tooltip: facts.isRead ? row?.[1] : 'content.labels.mark_as_read' }
}
