type Box = { left: number; right: number; top: number; bottom: number }
type Size = { width: number; height: number }

const GAP = 2
const MARGIN = 8

const clamp = (value: number, size: number, room: number) => Math.max(MARGIN, Math.min(value, room - size - MARGIN))

/** Below what it belongs to, from where that begins to be read; moved as far as the window needs. */
export function placePopup(anchor: Box, popup: Size, room: Size, isRightToLeft: boolean) {
  const left = isRightToLeft ? anchor.right - popup.width : anchor.left
  const above = anchor.top - GAP - popup.height
  const below = anchor.bottom + GAP
  const hasRoomBelow = below + popup.height <= room.height || above < MARGIN
  return {
    left: clamp(left, popup.width, room.width),
    top: hasRoomBelow ? clamp(below, popup.height, room.height) : above,
  }
}
