/*
 * Checks that `FetchedPart` shares one run of its maker, forgets a failed run and destroys its
 * part on closing.
 */
import { expect, it, vi } from 'vitest'
import { FetchedPart } from './fetched-part'

it('is made once for all who ask at the same time, and again after a failure', async () => {
  const make = vi
    .fn<() => Promise<object>>()
    .mockRejectedValueOnce(new Error('offline'))
    .mockImplementation(async () => ({}))
  const fetched = new FetchedPart(make)
  await expect(fetched.use()).rejects.toThrow('offline')
  expect(() => fetched.part).toThrow('fetched first')
  const [first, second] = await Promise.all([fetched.use(), fetched.use()])
  // Compared by identity, since `toEqual` would take any two empty objects for the same part.
  expect([second, fetched.part, await fetched.use()]).toEqual(
    [first, first, first].map(part => expect.toSatisfy(other => other === part)),
  )
  // One call failed and one succeeded; all later uses share the second.
  expect(make).toHaveBeenCalledTimes(2)
})

it('ends with its owner, also when it comes later', async () => {
  const destroy = vi.fn<() => void>()
  const make = async () => ({ destroy })
  const [here, late] = [new FetchedPart(make), new FetchedPart(make)]
  await here.use()
  // Not awaited, so that `close()` comes while the part is still being made.
  const coming = late.use()
  for (const fetched of [here, late]) fetched.close()
  await expect(coming).rejects.toThrow('is gone')
  expect(destroy).toHaveBeenCalledTimes(2)
})
