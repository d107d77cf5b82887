/*
 * Checks the side, the offsets and the free room that `placePopup` derives from an anchor in a
 * window of 1000 by 800.
 */
import { expect, it } from 'vitest'
import { placePopup } from './place-popup'

const view = { width: 1000, height: 800 }

// In the exact middle the centre is 380 + 20 = 400, half of 800, and a tie opens upwards: `bottom`
// is 800 - 380 = 420, the room 380 - 8 = 372.
it.each([
  ['upper left', { top: 100, left: 100 }, { top: 140, left: 100 }, { height: 652, width: 892 }],
  ['upper right', { top: 100, left: 700 }, { top: 140, right: 240 }, { height: 652, width: 752 }],
  ['lower left', { top: 600, left: 100 }, { bottom: 200, left: 100 }, { height: 592, width: 892 }],
  ['lower right', { top: 600, left: 700 }, { bottom: 200, right: 240 }, { height: 592, width: 752 }],
  ['exact middle', { top: 380, left: 470 }, { bottom: 420, right: 470 }, { height: 372, width: 522 }],
  ['just above the middle', { top: 379, left: 100 }, { top: 419, left: 100 }, { height: 373, width: 892 }],
])('opens from the %s into the larger half', (_, corner, position, room) => {
  expect(placePopup({ ...corner, width: 60, height: 40 }, view)).toMatchObject({ position, room })
})

it('takes a bare point as an anchor', () => {
  expect(placePopup({ top: 10, left: 900 }, view)).toMatchObject({ opensUp: false, position: { top: 10, right: 100 } })
})
