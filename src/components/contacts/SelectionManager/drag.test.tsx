/*
 * Checks two functions behind dragging without rendering a component: which presses may start a
 * drag, and where the tags of a row move.
 */
import { expect, it } from 'vitest'
import { rowStrategy } from './row-strategy'
import { startsDrag } from './selection-pointer-sensor'

it('an addressee is dragged by the main button of the first pointer, and not by its own buttons', () => {
  document.body.innerHTML = '<i id="name">Ines</i><button id="remove"><svg id="glyph"></svg></button>'
  const press = (id: string, isPrimary = true, button = 0) =>
    startsDrag({ isPrimary, button, target: document.getElementById(id) })
  expect(press('name')).toBe(true)
  // The glyph lies inside the button, so looking at the event's target alone would not be enough.
  expect([press('name', false), press('name', true, 2), press('remove'), press('glyph')]).not.toContain(true)
})

it.each([
  ['left', [0, 44, 98], [34, 78, 0]],
  ['right', [90, 36, 2], [56, 2, 100]],
])('tags of different widths make room in a row that is read from the %s', (_side, lefts, expected) => {
  const rects = [40, 50, 30].map((width, index) => {
    const left = lefts[index]
    return { left, top: 0, width, height: 26, right: left + width, bottom: 26 }
  })
  // Left edges after the shift, in the original order. Read from the left, with the third tag in
  // front: 0 for it, 30 + 4 = 34 for the first, 34 + 40 + 4 = 78 for the second.
  const move = (activeIndex: number, overIndex: number) =>
    rects.map((activeNodeRect, index) => {
      return activeNodeRect.left + rowStrategy({ rects, activeIndex, overIndex, index, activeNodeRect })!.x
    })
  expect(move(2, 0)).toEqual(expected)
  expect(move(1, 1)).toEqual(lefts)
})
