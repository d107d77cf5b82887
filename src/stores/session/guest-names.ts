import { RestApi } from 'src/api/rest-api'
import type { RestData } from 'src/api/rest-core'

/** Calls that give a name back. Who enters next may want the same one, and waits for them. */
const returning = new Set<Promise<unknown>>()

function track<T>(call: Promise<T>): Promise<T> {
  returning.add(call)
  return call.finally(() => returning.delete(call))
}

export const releaseGuestName = (uuid: string, restData: RestData) => track(RestApi.releaseGuestName(uuid, restData))

export const endGuestLogin = (userId: string, restData: RestData) => track(RestApi.guestLogout(userId, restData))

/** `reservation` keeps the name and changes the picture. */
export async function reserveGuestName(name: string, restData: RestData, reservation?: string) {
  await Promise.all(returning)
  return RestApi.guestRegister(name, restData, reservation)
}
