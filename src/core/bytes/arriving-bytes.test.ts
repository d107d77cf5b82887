/*
 * Checks that `ArrivingBytes` gives back its parts joined in order, for sizes below, at and above
 * its usual memory.
 */
import { expect, it } from 'vitest'
import { ArrivingBytes, reuseMemory } from './arriving-bytes'

const KIB = 1024

it.each([
  ['nothing', []],
  ['less than the memory holds', [16 * KIB, 5]],
  ['as much as the memory holds', Array(64).fill(16 * KIB)],
  ['a part that fills it at once', [1024 * KIB]],
  ['more than the memory holds', [1000 * KIB, 100 * KIB, 3000 * KIB]],
])('%s is whole, and has nothing of what came before', (_, sizes: number[]) => {
  // Offers used memory full of 99, a value no part contains, so leftovers would show.
  reuseMemory(new Uint8Array(1024 * KIB).fill(99).buffer)
  const bytes = new ArrivingBytes()
  const parts = sizes.map((size, i) => new Uint8Array(size).fill(i + 1))
  // Copied first, because `add` detaches the buffers of the parts.
  const whole = Buffer.concat(parts)
  for (const part of parts) bytes.add(part.buffer)
  expect(whole.equals(new Uint8Array(bytes.take()))).toBe(true)
})
