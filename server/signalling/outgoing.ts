import type { CallSocketMessage } from 'src/api/socket-messages'

export type Device = { userId: string; deviceId: string }

/** To one device, or with `deviceId` null to all of the user's. */
export type Outgoing = {
  userId: string
  deviceId: string | null
  exceptDeviceId?: string
  type: CallSocketMessage
  payload: object
}
