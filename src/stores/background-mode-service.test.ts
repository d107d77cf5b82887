/*
 * Checks when the background mode asks for permissions and when it is started, with both native
 * plugins replaced by mocks around one shared phone object. The mocks note each request in
 * phone.calls, so a test compares what was asked and in which order. Two tests begin with the app
 * out of sight and play its state changes through phone.listener, which the mock fills when the
 * service subscribes.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import { BackgroundModeService } from './background-mode-service'

type State = { isActive: boolean }
/**
 * Mock factories run before the imports of this module, so the object they share has to be hoisted
 * along with them.
 */
const phone = vi.hoisted(() => ({
  isActive: true,
  isOn: false,
  notifications: 'denied',
  answersWith: 'granted',
  calls: [] as string[],
  listener: undefined as ((state: State) => void) | undefined,
}))
vi.mock('@capacitor/app', () => ({
  App: {
    getState: async () => ({ isActive: phone.isActive }),
    addListener: async (_event: string, listener: (state: State) => void) => {
      phone.listener = listener
      return { remove: async () => void (phone.listener = undefined) }
    },
  },
}))
vi.mock('src/core/plugins/background-mode', () => ({
  BackgroundMode: {
    isEnabled: async () => ({ enabled: phone.isOn }),
    checkBatteryOptimizations: async () => ({ enabled: true }),
    requestDisableBatteryOptimizations: async () => void phone.calls.push('battery'),
    checkNotificationsPermission: async () => ({ notifications: phone.notifications }),
    requestNotificationsPermission: async () => {
      phone.calls.push('notifications')
      phone.notifications = phone.answersWith
    },
    enable: async () => void phone.calls.push('enable'),
  },
}))

beforeEach(() => {
  Object.assign(phone, { isActive: true, isOn: false, notifications: 'denied', answersWith: 'granted', calls: [] })
})

it.each([
  ['asks for both permissions, then starts', {}, ['battery', 'notifications', 'enable']],
  ['asks for nothing when it runs already', { isOn: true }, []],
  ['stays off without notifications', { answersWith: 'denied' }, ['battery', 'notifications']],
])('%s', async (_, state, calls) => {
  Object.assign(phone, state)
  await BackgroundModeService.initialize()
  expect(phone.calls).toEqual(calls)
})

it('waits until the app is looked at', async () => {
  phone.isActive = false
  await BackgroundModeService.initialize()
  phone.listener!({ isActive: false })
  expect(phone.calls).toEqual([])
  phone.listener!({ isActive: true })
  await vi.waitFor(() => expect(phone.calls).toContain('enable'))
})

it('asks once: closing a question of the system makes the app active again', async () => {
  Object.assign(phone, { isActive: false, answersWith: 'denied' })
  await BackgroundModeService.initialize()
  // The events come in one go, before the removal of the listener can take effect in a promise
  // callback, so only hasBegun keeps the questions from being repeated.
  for (let answer = 0; answer < 3; answer++) phone.listener?.({ isActive: true })
  // The mocks answer without timers, so after one timeout the chain of awaits has run and a
  // repeated question would be in the list.
  await new Promise(resolve => setTimeout(resolve))
  expect(phone.calls).toEqual(['battery', 'notifications'])
})
