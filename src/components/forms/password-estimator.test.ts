import { expect, test } from 'vitest'
import { estimateStrength } from './password-estimator'

// Each of these words stands in the list of one language only.
test.each(['krankenschwester', 'nevertheless', 'naturellement'])('%s is weak in every language', word => {
  expect(estimateStrength(word)).toBeLessThan(2)
})

test('a long unusual password is strong', () => {
  expect(estimateStrength('xK9#mQ2$vL5pRt')).toBe(4)
})
