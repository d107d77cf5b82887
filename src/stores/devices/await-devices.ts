import { when } from 'mobx'
import type { DevicesStore } from './devices-store'

/** Until the list of own devices is here, nobody knows who gets copies and who is told. Rejects after `timeout` ms. */
export async function awaitDevices(store?: Pick<DevicesStore, 'oDevices'> | null, timeout?: number): Promise<void> {
  if (store && !store.oDevices.size) await when(() => store.oDevices.size > 0, { timeout })
}
