/*
 * Checks which of two places for one stream gets the picture, and when the picture is hidden, with
 * boxes whose position is fixed by hand.
 */
import { expect, it } from 'vitest'
import { VideoSlots } from './video-slots'

const createBox = (left: number, width: number) =>
  Object.assign(document.createElement('div'), {
    getBoundingClientRect: () => ({ left, top: 0, width, height: 100 }) as DOMRect,
  })

it('a picture stands on the later of two places, also when the earlier one goes; without a place it is hidden', () => {
  const slots = new VideoSlots()
  const surface = document.createElement('div')
  slots.setLayer(createBox(100, 400))
  slots.addSurface('anna-Main', surface)
  const leave = slots.addSlot('anna-Main', createBox(100, 200))
  const leaveNext = slots.addSlot('anna-Main', createBox(300, 100))
  leave()
  slots.place()
  // The layer starts at 100 and is 400 wide, so the later place at 300 gives 200 / 400 = 50% and
  // 100 / 400 = 25%. The earlier one would have given 0% and 50%.
  const { left, top, width, height, visibility } = surface.style
  expect([left, top, width, height, visibility]).toEqual(['50%', '0%', '25%', '100%', 'visible'])

  leaveNext()
  slots.place()
  expect(surface.style.visibility).toBe('hidden')
  slots.addSlot('anna-Main', createBox(0, 0))
  slots.place()
  expect(surface.style.visibility).toBe('hidden')
})
