/*
 * Checks the idle timer of writePrivateFile against a stubbed file system whose one file refuses
 * writes once it is closed.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { writePrivateFile } from './private-file'

const PIECE = new Uint8Array(4)

beforeEach(() => void vi.useFakeTimers())
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

test('a file stays open while pieces come, whoever else waited for it, and is closed after a quiet second', async () => {
  let isOpen = false
  const file = {
    write: ({ length }: Uint8Array) => {
      if (!isOpen) throw new Error('Closed')
      return length
    },
    close: () => void (isOpen = false),
  }
  const createSyncAccessHandle = async () => {
    isOpen = true
    return file
  }
  const folder = { getFileHandle: async () => ({ createSyncAccessHandle }) }
  vi.stubGlobal('navigator', { storage: { getDirectory: async () => ({ getDirectoryHandle: async () => folder }) } })
  const write = (offset: number) => writePrivateFile({ folder: 'received', name: 'series', offset, data: PIECE })

  // Both writes share one opening, and the second replaces the timer of the first. The write at
  // 600 ms moves closing from 1000 to 1600, so the file is still open at 1200 and closed at 1800;
  // the last write has to open it anew.
  await Promise.all([write(0), write(4)])
  await vi.advanceTimersByTimeAsync(600)
  await write(8)
  await vi.advanceTimersByTimeAsync(600)
  expect(isOpen).toBe(true)
  await vi.advanceTimersByTimeAsync(600)
  expect(isOpen).toBe(false)
  await write(12)
  expect(isOpen).toBe(true)
})
