import type { CallNews } from 'src/api/call-payloads'

export type Device = { userId: string; deviceId: string }

/** To one device, or with `deviceId` null to all of the user's. */
export type Outgoing = {
  userId: string
  deviceId: string | null
  exceptDeviceId?: string
  type: keyof CallNews
  payload: { callId: string }
}
