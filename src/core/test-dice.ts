/** Whole numbers from 0, the same ones for the same seed: a failure can be looked at again. */
export function createDice(seed: number) {
  let state = seed
  return (sides: number): number => {
    state = (Math.imul(state, 1_664_525) + 1_013_904_223) | 0
    return Math.floor(((state >>> 0) / 2 ** 32) * sides)
  }
}
