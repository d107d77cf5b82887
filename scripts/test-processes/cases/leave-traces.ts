/*
 * Checks that nothing of an earlier test file remains in this process, then leaves traces of its
 * own, so that the next file to import it fails if they were not taken back.
 */
import { _getGlobalState as getMobxState, configure } from 'mobx'
import { expect, test, vi } from 'vitest'

const places: Record<string, object> = {
  global: globalThis,
  prototype: Array.prototype,
  page: HTMLElement.prototype,
  environment: process.env,
}

test('nothing of another file is here', async () => {
  console.log(`process ${process.pid}`)
  vi.useRealTimers().unstubAllGlobals() // would bring back what another file had put in the place of the real ones
  expect(Object.keys(places).filter(name => 'left' in places[name])).toEqual([])
  // Midnight under UTC, which the calling test sets; a time zone left at Asia/Tokyo would give 9.
  expect(new Date(0).getHours()).toBe(0)
  expect(process.listenerCount('warning'), 'listeners').toBe(1)
  expect(localStorage.length).toBe(0)
  expect(getMobxState().enforceActions).toBe(true)

  for (const place of Object.values(places)) Object.assign(place, { left: 'behind' })
  process.env.TZ = 'Asia/Tokyo'
  process.on('warning', () => {})
  localStorage.setItem('left', 'behind')
  configure({ enforceActions: 'never' })
  // Neither this nor the package below can be taken back, so the process is not used again.
  if (process.env.LEAVE === 'work') setInterval(() => {}, 1000)
  if (process.env.LEAVE === 'a package') await import('pako')
  vi.stubGlobal('left', 'behind')
  vi.useFakeTimers()
})
