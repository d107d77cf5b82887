/*
 * Checks which parts of a mark count as visible in a viewport, and when a moved text gives up its
 * place. Each row goes through `draw`, which stores one mark as 'a' in a map that replaces
 * Cornerstone's annotation state, and builds a bare viewport around it.
 */
import type { StackViewport } from '@cornerstonejs/core'
import { expect, it, vi } from 'vitest'
import { bringTextsBack, readSight } from './sight'

/**
 * Hoisted because `vi.mock` runs before the imports, and its factory needs this map.
 */
const marks = vi.hoisted(() => new Map<string, { data: object }>())
vi.mock('@cornerstonejs/tools', () => ({ annotation: { state: { getAnnotation: (id: string) => marks.get(id) } } }))

const TILE = { left: 300, top: 0, width: 200, height: 100 }

/** A tile in which a length of two points is drawn, with its text of 60 times 20 pixels. `isNew`: or will be in a moment. */
function draw(from: number, to: number, textAt: number, isNew = false) {
  const worldBoundingBox = { topLeft: [textAt, 10], bottomRight: [textAt + 60, 30] }
  const textBox = { hasMoved: true, worldPosition: [textAt, 10], worldBoundingBox }
  marks.set('a', { data: { handles: { points: [[from, 10], [to, 10]], textBox } } }) // biome-ignore format: short
  const element = document.createElement('div')
  const text = element.appendChild(document.createElement('i'))
  // Without the id no element is found, so the text's place comes from `worldBoundingBox`.
  if (!isNew) text.dataset.annotationUid = 'a'
  element.getBoundingClientRect = () => new DOMRect(TILE.left, TILE.top, TILE.width, TILE.height)
  // In page coordinates: a text at 150 spans 450 to 510, less the tile's 300 gives 150 to 210,
  // beyond its width of 200.
  text.getBoundingClientRect = () => new DOMRect(TILE.left + textAt, 10, 60, 20)
  Object.defineProperties(element, { offsetWidth: { value: TILE.width }, offsetHeight: { value: TILE.height } })
  const viewport = { element, worldToCanvas: (point: number[]) => point, render() {} }
  return { textBox, viewport: viewport as unknown as StackViewport }
}

it.each<[string, Parameters<typeof draw>, boolean[], boolean]>([
  ['all of it', [20, 80, 100], [true, true, true], true],
  ['its text only in part', [20, 80, 150], [true, true, false], false],
  ['its text not at all', [20, 80, 400], [true, true, false], false],
  ['its text not at all, as it has only just come,', [20, 80, 400, true], [true, true, false], false],
  ['one of its ends', [20, 250, 100], [true, false, true], true],
  ['nothing', [-20, -80, -100], [false, false, false], false],
])(
  'a tile that shows %s of a mark says so, and a text that is cut off goes back to its mark',
  (_, at, sight, stays) => {
    const { textBox, viewport } = draw(...at)
    // Read before `bringTextsBack`: once `hasMoved` is false, a text not drawn yet would count as
    // readable.
    const { isSeen, isWhole, isReadable } = readSight('a', viewport)
    expect([isSeen, isWhole, isReadable]).toEqual(sight)
    bringTextsBack(['a'], viewport)
    expect(textBox.hasMoved).toBe(stays)
  },
)
