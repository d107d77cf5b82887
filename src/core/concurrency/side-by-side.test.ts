import { expect, test } from 'vitest'
import { workSideBySide } from './side-by-side'

test('no more than so many run at once, one failure holds up nobody, and the results keep their order', async () => {
  let running = 0
  let most = 0
  const results = workSideBySide([4, 1, 3, 2, 5], 2, async item => {
    most = Math.max(most, ++running)
    for (let turn = 0; turn < item; turn++) await Promise.resolve()
    running--
    if (item === 1) throw new Error('broken')
    return item * 10
  })
  const settled = await Promise.allSettled(results)
  expect(settled.map(result => (result.status === 'fulfilled' ? result.value : null))).toEqual([40, null, 30, 20, 50])
  expect(most).toBe(2)
})
