/*
 * Keeps the phone awake while work runs, with one shared count for calls that overlap.
 */
import { registerPlugin } from '@capacitor/core'
import { Environment } from '../environment/environment'

type KeepAwakePlugin = {
  keepAwake(): Promise<unknown>
  allowSleep(): Promise<unknown>
}

const KeepAwake = registerPlugin<KeepAwakePlugin>('KeepAwake')

let running = 0

/** A phone that falls asleep would stop what takes long. */
export async function stayAwake<T>(work: () => Promise<T>): Promise<T> {
  if (!Environment.isMobileApp) return work()
  const tell = (name: keyof KeepAwakePlugin) => KeepAwake[name]().catch(error => console.warn(name, error))
  // Only the step from 0 to 1 asks for it.
  if (!running++) void tell('keepAwake')
  try {
    return await work()
  } finally {
    // Runs after failed work too; only the last call to end allows sleep.
    if (!--running) void tell('allowSleep')
  }
}
