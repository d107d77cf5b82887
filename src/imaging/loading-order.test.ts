/*
 * Checks the order in which images of a stack are loaded, and which one is given up first.
 */
import { expect, test } from 'vitest'
import { findFarthestImage, findNextImage } from './loading-order'

/**
 * Plays a whole loading through: each answer counts as done for the next question, until null ends
 * it.
 */
function list(count: number, watched: number[], hasRoom: boolean): number[] {
  const order: number[] = []
  for (;;) {
    const next = findNextImage(count, watched, index => order.includes(index), hasRoom)
    if (next === null) return order
    order.push(next)
  }
}

test('images load from where somebody looks outwards, and only near ones once the memory is full', () => {
  expect(list(7, [2], true)).toEqual([2, 3, 1, 4, 0, 5, 6])
  expect(list(8, [1, 6], true)).toEqual([1, 6, 2, 0, 7, 5, 3, 4])
  expect(list(0, [0], true)).toEqual([])
  expect(list(2000, [250], false).sort((a, b) => a - b)).toEqual(Array.from({ length: 25 }, (_, i) => 238 + i))
})

// An image must be more than 12 places away to go. With a look at 50, image 62 is exactly 12 away
// and stays, hence null.
test.each([
  [[0], [0, 5, 40, 99], 99],
  [[99], [0, 5, 40, 99], 0],
  [[0, 99], [0, 5, 40, 99], 40],
  [[50], [40, 50, 62], null],
])('with a look at %j, of the images %j the first to go is %j', (watched, there, gone) => {
  expect(findFarthestImage(100, watched, index => there.includes(index))).toBe(gone)
})
