import { DebugSection, report } from 'src/core/debug'

/** Why there is no picture or sound. */
export enum DeviceProblem {
  /** Somebody, or the system, has not allowed it. */
  Refused = 'Refused',
  Missing = 'Missing',
  /** It is there, but can't be opened: most often another program holds it. */
  Busy = 'Busy',
  /** Unplugged while it was used. */
  Lost = 'Lost',
}

const PROBLEMS: Readonly<Record<string, DeviceProblem>> = {
  NotAllowedError: DeviceProblem.Refused,
  SecurityError: DeviceProblem.Refused,
  NotFoundError: DeviceProblem.Missing,
  OverconstrainedError: DeviceProblem.Missing,
}

export type StreamAnswer = { stream: MediaStream; problem: null } | { stream: null; problem: DeviceProblem }

export async function openMediaStream(constraints: MediaStreamConstraints): Promise<StreamAnswer> {
  try {
    const stream = await navigator.mediaDevices.getUserMedia(constraints)
    report(DebugSection.MediaStreams, () => ({ constraints, success: true, stream, error: null }))
    return { stream, problem: null }
  } catch (error) {
    const { name, message } = error as Error
    console.info(message)
    report(DebugSection.MediaStreams, () => ({ constraints, success: false, stream: null, error }))
    return { stream: null, problem: PROBLEMS[name] ?? DeviceProblem.Busy }
  }
}
