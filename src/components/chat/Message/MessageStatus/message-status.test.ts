/*
 * Checks the table of texts and the choice of icons together. Each row names a type, a direction
 * and the flags that are set, often two at once to pin which one wins. Every row then runs twice
 * more, once unread and once with an accepted stage, to show what these two facts change and what
 * they leave alone.
 */
import { ComAccessStage, MessageType } from 'src/core/records/message-enums'
import { expect, it } from 'vitest'
import { getMessageStatus, type MessageFacts } from './message-status'

const { Call, Editor, ComAccess, Deleted } = MessageType
/**
 * Keeps just the keys of MessageFacts whose value is a boolean; type and stage map to never and
 * drop out, so a row cannot list them as flags.
 */
type Flag = keyof { [K in keyof MessageFacts as MessageFacts[K] extends boolean ? K : never]: true }

// Text and icon are chosen apart from each other: an incoming call that is completed and declined
// has the text of a completed call but the icon of a missed one.
it.each<[MessageType, 'out' | 'in', Flag[], string | undefined, string | undefined]>([
  [Call, 'out', ['completed', 'declined'], 'completed_out_call', 'outCall'],
  [Call, 'out', ['declined'], 'declined_out_call', 'outCall'],
  [Call, 'out', [], 'uncompleted_out_call', 'outCall'],
  [Call, 'in', ['completed'], 'completed_in_call', 'inCall'],
  [Call, 'in', ['completed', 'declined'], 'completed_in_call', 'missedCall'],
  [Call, 'in', ['declined'], 'declined_in_call', 'missedCall'],
  [Call, 'in', [], 'missed_in_call', 'inCall'],
  [Editor, 'out', ['completed', 'delegated'], 'completed_out_qmail', 'paperPlaneFavDeviceUp'],
  [Editor, 'out', ['delegated', 'failed'], 'delegated_out_qmail', 'paperPlaneFavDeviceUp'],
  [Editor, 'out', ['sending', 'failed'], 'sending_out_qmail', 'paperPlane'],
  [Editor, 'out', ['failed', 'isLinking'], 'failed_out_qmail', 'paperPlane2History'],
  [Editor, 'out', [], 'pending_out_qmail', 'paperPlane'],
  [Editor, 'in', ['completed', 'receiving'], 'completed_in_qmail', 'paperPlaneReceiver'],
  [Editor, 'in', ['receiving', 'isLinking'], 'receiving_in_qmail', 'paperPlaneReceiverHistory'],
  [Editor, 'in', ['lost'], 'lost_in_qmail', 'paperPlaneReceiver'],
  [Editor, 'in', [], 'pending_in_qmail', 'paperPlaneReceiver'],
  [ComAccess, 'in', [], undefined, 'hand'],
  [Deleted, 'in', [], undefined, undefined],
])('%s, %s, %j: %s', (type, direction, flags, tooltip, icon) => {
  const names: Flag[] = ['isLinking', 'completed', 'declined', 'delegated', 'sending', 'failed', 'receiving', 'lost']
  const states = Object.fromEntries(names.map(name => [name, flags.includes(name)])) as Record<Flag, boolean>
  const facts: MessageFacts = { ...states, type, isOutgoing: direction === 'out', isRead: true, stage: null }
  // For a row without an icon the key is left out of the expected object, just as the result has
  // none.
  expect(getMessageStatus(facts)).toMatchObject({ tooltip: tooltip && `tooltips.${tooltip}`, ...(icon && { icon }) })
  // Being unread replaces the text for every type, even for those that otherwise have none.
  expect(getMessageStatus({ ...facts, isRead: false }).tooltip).toBe('content.labels.mark_as_read')
  // An accepted stage changes the icon of ComAccess only.
  const granted = getMessageStatus({ ...facts, stage: ComAccessStage.Accepted }).icon
  expect(granted).toBe(type === ComAccess ? 'lockInactiveDisabled' : icon)
})
