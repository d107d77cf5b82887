import { createHash } from 'node:crypto'
import { expect, it } from 'vitest'
import { createNewDeviceId, DEVICE_ID_POSITIONS, getDeviceIdFromHaystack } from './device-id'

it('a haystack gives back its device id', () => {
  const { deviceId, haystack } = createNewDeviceId()
  expect(haystack).toMatch(/^[\da-f]{32768}$/)
  expect(haystack).not.toContain(deviceId.replaceAll('-', ''))
  expect(getDeviceIdFromHaystack(haystack)).toBe(deviceId)
})

it('only the length of a haystack is judged', () => {
  expect(getDeviceIdFromHaystack('x'.repeat(32767))).toBeNull()
  expect(getDeviceIdFromHaystack('x'.repeat(32769))).toBeNull()
  expect(getDeviceIdFromHaystack('x'.repeat(32768))).toBe('xxxxxxxx-xxxx-xxxx-xxxx-xxxxxxxxxxxx')
})

it('installed apps still find their id: the positions never change', () => {
  const positions = DEVICE_ID_POSITIONS.filter(position => position !== -1)
  expect(new Set(positions).size).toBe(32)
  expect(createHash('sha256').update(DEVICE_ID_POSITIONS.join()).digest('hex')).toBe(
    '69023c147019aadea2b0d48a3113bf24aea00e6e0079894637e1ddf53306fadb',
  )
})
