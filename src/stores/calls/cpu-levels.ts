import { StreamQuality } from 'src/core/records/call-enums'
import { isBelow, stepQuality } from './video-limits'

const { Stop, High } = StreamQuality

/** How good one picture may be now, and how good it may become again. */
export type CpuLevel = { level: StreamQuality; limit: StreamQuality }

/** One direction of a link: the camera's picture, and a shared screen beside it. */
export type CpuDirection = { main: CpuLevel; sharing: CpuLevel; hasMain: boolean; hasSharing: boolean }

type Levels = { main: CpuLevel; sharing: CpuLevel }

/** Another stretch without overload: the shared screen is back at once, the camera's picture step by step after it. */
export function raiseLevels({ main, sharing, hasSharing }: CpuDirection): Levels {
  const mayRise = isBelow(main.level, main.limit) && (!hasSharing || sharing.level === High)
  return {
    main: mayRise ? { ...main, level: stepQuality(main.level, 1) } : main,
    sharing: isBelow(sharing.level, sharing.limit) ? { ...sharing, level: High } : sharing,
  }
}

/** All pictures stop. The camera's comes back one step worse; a shared screen stays away only if it was alone. */
export function lowerLevels({ main, sharing, hasMain, hasSharing }: CpuDirection): Levels {
  const wasAlone = hasSharing && (!hasMain || main.level === Stop) && sharing.level !== Stop
  return {
    main: { level: Stop, limit: hasMain ? stepQuality(main.level, -1) : main.limit },
    sharing: { level: Stop, limit: wasAlone ? Stop : sharing.limit },
  }
}
