/*
 * Checks `holdStream` against a faked `getUserMedia` and faked timers: when it asks for a device,
 * what it tells its listener, and what becomes of the tracks. The tests share both mocks, so they
 * are reset after each one.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { holdStream } from './hold-stream'
import { DeviceProblem } from './open-stream'
import { createTestStream } from './test-stream'

const getUserMedia = vi.fn<(constraints: unknown) => Promise<MediaStream>>()
const tell = vi.fn()
beforeEach(() => {
  vi.useFakeTimers()
  vi.stubGlobal('navigator', { mediaDevices: { getUserMedia } })
  vi.spyOn(console, 'info').mockReturnValue()
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
  vi.resetAllMocks()
})

it('asks once for quick changes, and stops what comes too late', async () => {
  const camera = createTestStream('video', 'audio')
  let resolve!: (stream: MediaStream) => void
  getUserMedia.mockReturnValue(new Promise(done => (resolve = done)))
  // The call at the end releases this hold at once, before its 500 ms are over, so `a` is never
  // asked for.
  holdStream({ video: { deviceId: 'a' } }, null, 500, tell)()
  const release = holdStream({ video: { deviceId: 'b' } }, null, 500, tell)
  await vi.advanceTimersByTimeAsync(500)
  expect(getUserMedia.mock.calls).toEqual([[{ video: { deviceId: 'b' } }]])
  // Released while the request is still open: the stream that arrives next has no holder, so its
  // tracks must end and nobody is told.
  release()
  resolve(camera.stream)
  // Moves no time, but lets the waiting promise callbacks run before the checks.
  await vi.advanceTimersByTimeAsync(0)
  expect(camera.tracks.map(({ readyState }) => readyState)).toEqual(['ended', 'ended'])
  expect(tell).not.toHaveBeenCalled()
})

it('a device that is pulled out takes the others of its stream along', async () => {
  const { stream, tracks } = createTestStream('video', 'audio')
  getUserMedia.mockResolvedValue(stream)
  holdStream({ video: true, audio: true }, null, 0, tell)
  await vi.advanceTimersByTimeAsync(0)
  tracks[0].unplug()
  expect(tracks[1].readyState).toBe('ended')
  // The stream is told first, then its loss, once for both tracks.
  expect(tell.mock.calls).toEqual([[{ stream, problem: null }], [{ stream: null, problem: DeviceProblem.Lost }]])
})

it.each([
  ['NotAllowedError', DeviceProblem.Refused],
  ['NotFoundError', DeviceProblem.Missing],
  ['OverconstrainedError', DeviceProblem.Missing],
  ['NotReadableError', DeviceProblem.Busy],
])('says why there is no picture: %s', async (name, problem) => {
  // The name alone decides which problem is told, so a plain error that carries it will do.
  getUserMedia.mockRejectedValue(Object.assign(new Error(), { name }))
  holdStream({ video: true }, null, 0, tell)
  await vi.advanceTimersByTimeAsync(0)
  expect(tell.mock.calls).toEqual([[{ stream: null, problem }]])
})
