import { useEffect, useEffectEvent } from 'react'

type Options = { levelsAmount: number; mediaStream?: MediaStream | null; audioEnabled: boolean }

const LOUDEST = 255

/** Measures the loudest frequency of a stream. */
function watchLevel(stream: MediaStream, intervalMs: number, tell: (part: number) => void): () => void {
  const context = new AudioContext()
  const analyser = context.createAnalyser()
  analyser.smoothingTimeConstant = 0
  analyser.fftSize = 256
  context.createMediaStreamSource(stream).connect(analyser)
  const bins = new Uint8Array(analyser.frequencyBinCount)
  const timer = setInterval(() => {
    analyser.getByteFrequencyData(bins)
    tell(Math.max(...bins) / LOUDEST)
  }, intervalMs)
  return () => {
    clearInterval(timer)
    context.close().catch(() => undefined)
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
