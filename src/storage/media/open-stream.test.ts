/*
 * Checks that a camera is asked for only after the background module has arrived, and only while
 * somebody wants it. The test itself decides when the module and the camera come.
 */
import { expect, it, vi } from 'vitest'
import { openMediaStream } from './open-stream'

/**
 * Vitest moves `vi.mock` above the imports, so what its factory uses has to be hoisted too.
 */
const part = vi.hoisted(() => ({ arrive: () => {} }))
vi.mock('./background/background-processor', async () => {
  await new Promise<void>(resolve => (part.arrive = resolve))
  return { BackgroundProcessor: {} }
})

it('no camera is on before its background can be drawn, nor when nobody wants it any more', async () => {
  const camera = { stop: vi.fn() }
  let allow = (_stream: object) => {}
  const getUserMedia = vi.fn(() => new Promise(resolve => (allow = resolve)))
  vi.stubGlobal('navigator', { mediaDevices: { getUserMedia } })
  let isWanted = true
  const open = () => openMediaStream({ video: true }, { type: 'BackgroundBlur' }, () => isWanted)
  const early = open()
  await new Promise(resolve => setTimeout(resolve, 50))
  expect(getUserMedia).not.toHaveBeenCalled()
  isWanted = false
  part.arrive()
  expect((await early).stream).toBeNull()
  expect(getUserMedia).not.toHaveBeenCalled()

  isWanted = true
  const late = open()
  await vi.waitFor(() => expect(getUserMedia).toHaveBeenCalled())
  isWanted = false
  // The camera is granted too late, so its track must be stopped.
  allow({ getTracks: () => [camera] })
  expect((await late).stream).toBeNull()
  expect(camera.stop).toHaveBeenCalled()
})
