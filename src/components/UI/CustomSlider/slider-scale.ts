export type Scale = {
  min: number
  max: number
  isVertical?: boolean
  /** On a vertical slider: the minimum is at the top. */
  verticalReverseValue?: boolean
}

/** The part of the track, from its left or top end, that lies before a mark. */
export const markPosition = (value: number, { min, max }: Scale): number => (value - min) / (max - min || 1)

export const handlePosition = (value: number, scale: Scale): number =>
  isTurned(scale) ? 1 - markPosition(value, scale) : markPosition(value, scale)

const isTurned = ({ isVertical, verticalReverseValue }: Scale) => isVertical && !verticalReverseValue

/** The value under a pointer that stands `offset` pixels from the start of a track of `length` pixels. */
export function valueAt(offset: number, length: number, scale: Scale): number {
  const { min, max } = scale
  const value = clamp(min + Math.round(offset / (length / (max - min)) || 0), scale)
  return isTurned(scale) ? min + (max - value) : value
}

const clamp = (value: number, { min, max }: Scale) => Math.min(max, Math.max(min, value))

/** The value after a key press, or null when the key means nothing to a slider. */
export function valueAfterKey(key: string, value: number, scale: Scale): number | null {
  const { min, max } = scale
  const leap = Math.max(1, Math.round((max - min) / 10))
  const up = scale.isVertical && scale.verticalReverseValue ? -1 : 1
  const next: Record<string, number> = {
    ArrowRight: value + 1,
    ArrowLeft: value - 1,
    ArrowUp: value + up,
    ArrowDown: value - up,
    PageUp: value + leap * up,
    PageDown: value - leap * up,
    Home: min,
    End: max,
  }
  return Object.hasOwn(next, key) ? clamp(next[key], scale) : null
}
