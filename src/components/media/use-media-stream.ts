/*
 * Holds a media stream for a component and tells whether it is there, awaited or failed. One
 * effect takes it through holdStream and releases it when the wish changes or the component goes.
 * The other listens only while the answer has a problem: a change of devices raises attempt, which
 * runs the first effect again.
 */
import { useEffect, useState } from 'react'
import type { VideoModificator } from 'src/core/media/video-modificator'
import { holdStream } from 'src/storage/media/hold-stream'
import type { StreamAnswer } from 'src/storage/media/open-stream'
import { useRoot } from '../contexts'

const NOTHING = { stream: null, problem: null }

/** Keeps a camera or microphone open as long as somebody looks at it; none are wanted: null. */
export function useMediaStream(
  constraints: MediaStreamConstraints | null,
  modificator: VideoModificator | null,
  delayMs: number,
) {
  const { inputDevicesStore } = useRoot()
  // Strings compare by value, so equal constraints in a new object on the next render don't reopen
  // the stream.
  const wanted = constraints && JSON.stringify([constraints, modificator])
  const [answer, setAnswer] = useState<StreamAnswer | null>(null)
  const [attempt, setAttempt] = useState(0)
  const retry = () => setAttempt(attempt + 1)

  useEffect(() => {
    if (!wanted) return
    const [devices, background] = JSON.parse(wanted)
    const release = holdStream(devices, background, delayMs, next => {
      setAnswer(next)
      // Some browsers name the devices from now on, and don't say so.
      const { oCameras, oMicrophones, getDevices } = inputDevicesStore
      const isUnnamed = !Object.keys(oCameras).length || !Object.keys(oMicrophones).length
      if (next.stream && isUnnamed) getDevices().catch(error => console.error('Input devices:', error))
    })
    return () => {
      release()
      // Without an answer isLoading is true again, until the next one comes or nothing is wanted.
      setAnswer(null)
    }
  }, [wanted, delayMs, attempt, inputDevicesStore])

  const isMissing = Boolean(answer?.problem)
  useEffect(() => {
    if (!isMissing) return
    const tryAgain = () => setAttempt(last => last + 1)
    navigator.mediaDevices?.addEventListener('devicechange', tryAgain)
    return () => navigator.mediaDevices?.removeEventListener('devicechange', tryAgain)
  }, [isMissing])

  return { ...(answer ?? NOTHING), isLoading: Boolean(wanted && !answer), retry }
}
