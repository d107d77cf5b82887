import type { PushReceivers } from 'src/api/bodies'

/** Jobs that wait to be announced by one push message. */
export type PendingPush =
  | { type: 'internal'; channelId: string; requesterUserId: string; targetDeviceId: string; jobsIds: string[] }
  | { type: 'external'; channelId: string; receiverUserId: string; targetDeviceId: string | null; jobsIds: string[] }

/** What the next message will announce. */
export type PushBatch = Record<PendingPush['type'], PendingPush[]>

/** One message for each pair of person and device, however many jobs wait for it. */
export const getPushKey = (push: PendingPush) =>
  [push.type, push.type === 'internal' ? push.requesterUserId : push.receiverUserId, push.targetDeviceId].join(' ')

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
