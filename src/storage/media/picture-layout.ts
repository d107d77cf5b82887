export type Crop = { x: number; y: number; width: number; height: number }

/** Where a part of a picture comes from and goes to on a square; the part may reach past the left and top edge. */
export function placeCrop({ x, y, width, height }: Crop, size: number) {
  return {
    source: [Math.max(0, x), Math.max(0, y), width, height],
    target: [(size * Math.abs(Math.min(0, x))) / width, (size * Math.abs(Math.min(0, y))) / width, size, size],
  } as const
}

/** A frame that fills its canvas, or the centre square of it. */
export function placeFrame(width: number, height: number, square: boolean) {
  const side = Math.min(width, height)
  return square
    ? { width: side, height: side, x: (side - width) / 2, y: (side - height) / 2 }
    : { width, height, x: 0, y: 0 }
}

export const ICON_SIZE = 1024
const BADGE_OFFSET = ICON_SIZE / 4
const MAX_BADGE = 9

export function layOutBadge(count: number) {
  const isMany = count > MAX_BADGE
  return {
    circle: { x: ICON_SIZE - BADGE_OFFSET - 60, y: BADGE_OFFSET + 68, radius: BADGE_OFFSET },
    text: isMany ? `+${MAX_BADGE}` : String(count),
    font: `${isMany ? 400 : 512}px Arial`,
    textX: isMany ? 692 : 716,
    textY: 350,
  }
}
