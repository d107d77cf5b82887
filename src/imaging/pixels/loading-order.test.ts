/*
 * Checks in which order the images of a stack are fetched and which ones a full memory gives up,
 * with plain indexes and no image loaded.
 */
import { expect, test } from 'vitest'
import { findFarthestImage, findNextImage, findReach } from './loading-order'

/**
 * Counts each answer as done before asking again, since findNextImage remembers nothing between
 * calls; null ends the loop.
 */
function list(count: number, watched: number[], reach?: number): number[] {
  const order: number[] = []
  for (;;) {
    const next = findNextImage(count, watched, index => order.includes(index), reach)
    if (next === null) return order
    order.push(next)
  }
}

test('images load from where somebody looks outwards', () => {
  expect(list(7, [2])).toEqual([2, 3, 1, 4, 0, 5, 6])
  expect(list(8, [1, 6])).toEqual([1, 6, 2, 0, 7, 5, 3, 4])
  expect(list(0, [0])).toEqual([])
  expect(list(2000, [250], 2)).toEqual([250, 251, 249, 252, 248])
})

test('once the memory is full, they load as long as they are nearer than the farthest ones there, and near ones always', () => {
  const isThere = (index: number) => index >= 50 && index < 100
  // Of the images 50 to 99, the farthest from 70 is 99, which is 29 away, so the reach is 28. From
  // 200 it is 50, which is 150 away, hence 149.
  expect([70, 85, 110, 200].map(place => findReach(2000, [place], isThere))).toEqual([28, 34, 59, 149])
  expect(findReach(2000, [250], index => Math.abs(index - 250) <= 12)).toBe(12)
})

// An image 12 away still counts as near, so with 50 watched neither 40 nor 62 may go.
test.each([
  [[0], [0, 5, 40, 99], 99],
  [[99], [0, 5, 40, 99], 0],
  [[0, 99], [0, 5, 40, 99], 40],
  [[50], [40, 50, 62], null],
])('with a look at %j, of the images %j the first to go is %j', (watched, there, gone) => {
  expect(findFarthestImage(100, watched, index => there.includes(index))).toBe(gone)
})
