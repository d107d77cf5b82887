import { useEffect, useEffectEvent } from 'react'

type Options = { levelsAmount: number; mediaStream?: MediaStream | null; audioEnabled: boolean }

const LOUDEST = 255

let shared: { context: AudioContext; users: number } | undefined

/** One for all that is measured: a conference has many streams. */
function borrowContext(): AudioContext {
  shared ??= { context: new AudioContext(), users: 0 }
  shared.users++
  // One that was made before anybody had touched the page still waits for it.
  if (shared.context.state === 'suspended') shared.context.resume().catch(() => undefined)
  return shared.context
}

function returnContext() {
  if (!shared || --shared.users) return
  shared.context.close().catch(() => undefined)
  shared = undefined
}

/** Measures the loudest frequency of a stream. */
function watchLevel(stream: MediaStream, intervalMs: number, tell: (part: number) => void): () => void {
  const context = borrowContext()
  const analyser = context.createAnalyser()
  analyser.smoothingTimeConstant = 0
  analyser.fftSize = 256
  const source = context.createMediaStreamSource(stream)
  source.connect(analyser)
  const bins = new Uint8Array(analyser.frequencyBinCount)
  const timer = setInterval(() => {
    analyser.getByteFrequencyData(bins)
    tell(Math.max(...bins) / LOUDEST)
  }, intervalMs)
  return () => {
    clearInterval(timer)
    source.disconnect()
    returnContext()
  }
}

/** Tells again and again how loud a stream is: a whole level from 0 to `levelsAmount`. */
export function useAudioLevel(
  { levelsAmount, mediaStream, audioEnabled }: Options,
  intervalMs: number,
  onLevel: (level: number) => void,
) {
  const tell = useEffectEvent((part: number) => onLevel(Math.ceil(part * levelsAmount)))
  useEffect(() => {
    if (audioEnabled && mediaStream?.getAudioTracks().length) return watchLevel(mediaStream, intervalMs, tell)
    tell(0)
  }, [audioEnabled, mediaStream, intervalMs])
}
