import type { PushReceivers } from 'src/api/bodies'

/** Jobs that wait to be announced by one push message. */
export type PendingPush =
  | { type: 'internal'; channelId: string; requesterUserId: string; targetDeviceId: string; jobsIds: string[] }
  | { type: 'external'; channelId: string; receiverUserId: string; targetDeviceId: string | null; jobsIds: string[] }

/** What the next message will announce. */
export type PushBatch = Record<PendingPush['type'], readonly PendingPush[]>

const keyOf = (push: PendingPush) =>
  [push.type, push.type === 'internal' ? push.requesterUserId : push.receiverUserId, push.targetDeviceId].join(' ')

/** One message for each pair of person and device, however many jobs wait for it. */
export function mergePush(pushes: readonly PendingPush[], added: PendingPush): PendingPush[] {
  const key = keyOf(added)
  if (!pushes.some(push => keyOf(push) === key)) return [...pushes, added]
  return pushes.map(push => (keyOf(push) === key ? { ...push, jobsIds: [...push.jobsIds, ...added.jobsIds] } : push))
}

export function getPushReceivers({ external, internal }: PushBatch): PushReceivers {
  const receivers: PushReceivers = { external: [], internal: [] }
  for (const push of [...external, ...internal]) {
    const { targetDeviceId, jobsIds } = push
    const count = jobsIds.length
    if (push.type === 'internal') {
      receivers.internal.push({ requesterUserId: push.requesterUserId, targetDeviceId: push.targetDeviceId, count })
    } else {
      const { receiverUserId } = push
      receivers.external.push({ receiverUserId, ...(targetDeviceId && { targetDeviceId }), count })
    }
  }
  return receivers
}
