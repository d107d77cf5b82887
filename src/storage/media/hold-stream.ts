import type { VideoModificator } from 'src/core/media/video-modificator'
import { DeviceProblem, openMediaStream, type StreamAnswer } from './open-stream'
import { stopMediaStream } from './streams'

/**
 * Opens a stream after a moment, so that quick changes ask for one only. The returned function lets go of it, even when
 * it comes afterwards: no camera stays on that nobody looks through.
 */
export function holdStream(
  constraints: MediaStreamConstraints,
  modificator: VideoModificator | null,
  delayMs: number,
  tell: (answer: StreamAnswer) => void,
): () => void {
  let isOver = false
  let held: MediaStream | null = null
  const release = () => {
    isOver = true
    clearTimeout(timer)
    if (held) stopMediaStream(held)
  }
  const open = async () => {
    const answer = await openMediaStream(constraints, modificator, () => !isOver)
    held = answer.stream
    if (isOver) return release()
    for (const track of held?.getTracks() ?? []) {
      // Only for tracks that end by themselves.
      track.addEventListener('ended', () => {
        if (isOver) return
        release()
        tell({ stream: null, problem: DeviceProblem.Lost })
      })
    }
    tell(answer)
  }
  const timer = setTimeout(() => void open(), delayMs)
  return release
}
