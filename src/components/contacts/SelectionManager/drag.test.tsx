import { expect, it } from 'vitest'
import { flowStrategy } from './flow-strategy'
import { startsDrag } from './selection-pointer-sensor'

it('an addressee is dragged by the main button of the first pointer, and not by its own buttons', () => {
  document.body.innerHTML = '<i id="name">Ines</i><button id="remove"><svg id="glyph"></svg></button>'
  const press = (id: string, isPrimary = true, button = 0) =>
    startsDrag({ isPrimary, button, target: document.getElementById(id) })
  expect(press('name')).toBe(true)
  expect([press('name', false), press('name', true, 2), press('remove'), press('glyph')]).not.toContain(true)
})

it('tags of different widths make room in lines', () => {
  const tag = (left: number, top: number, width: number) => {
    return { left, top, width, height: 26, right: left + width, bottom: top + 26 }
  }
  // 100 wide: [a 40][b 50] / [c 30]
  const rects = [tag(0, 0, 40), tag(44, 0, 50), tag(0, 30, 30)]
  const move = (activeIndex: number, overIndex: number) =>
    rects.map((activeNodeRect, index) => {
      const { x, y } = flowStrategy(() => 100)({ rects, activeIndex, overIndex, index, activeNodeRect })!
      return [activeNodeRect.left + x, activeNodeRect.top + y]
    })
  expect(move(2, 0)).toEqual([
    [34, 0],
    [0, 30],
    [0, 0],
  ])
  expect(move(1, 1)).toEqual(rects.map(({ left, top }) => [left, top]))
})
