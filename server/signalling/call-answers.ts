import type { CallNews } from 'src/api/call-payloads'
import type { Device, Outgoing } from './outgoing'

type Answer = { callId: string; deviceId: string; type: keyof CallNews; time: number }

/** Of each user. A device that comes back hears all of them. */
const MAX_ANSWERS = 50

/** When one device of a user has answered a call, the others stop ringing: also one that is away, once it is back. */
export function createAnswers(now: () => number, lifetimeMs: number) {
  const answers = new Map<string, Answer[]>()
  return {
    tellOtherDevices({ userId, deviceId }: Device, type: keyof CallNews, callId: string): Outgoing {
      const answer = { callId, deviceId, type, time: now() }
      answers.set(userId, [...(answers.get(userId) ?? []), answer].slice(-MAX_ANSWERS))
      return { userId, deviceId: null, exceptDeviceId: deviceId, type, payload: { callId } }
    },
    /** `isOver`: the call doesn't ring anew, and is not on this device by now. */
    tellReturned: (device: Device, isOver: (callId: string) => boolean): Outgoing[] =>
      (answers.get(device.userId) ?? [])
        .filter(({ deviceId, callId }) => deviceId !== device.deviceId && isOver(callId))
        .map(({ type, callId }) => ({ ...device, type, payload: { callId } })),
    forgetOld() {
      for (const [userId, list] of answers) {
        const kept = list.filter(({ time }) => now() - time <= lifetimeMs)
        if (kept.length) answers.set(userId, kept)
        else answers.delete(userId)
      }
    },
  }
}
