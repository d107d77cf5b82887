/** Kept free between a popup and the window's edges, in pixels. */
const POPUP_EDGE_MARGIN = 8

export type ActionsRect = { top: number; left: number; right?: number; width?: number; height?: number }

type View = { width: number; height: number }

/** A popup opens into the larger half of the window on both axes; `room` is what it may fill there. */
export function placePopup({ top, left, width = 0, height = 0, right = left + width }: ActionsRect, view: View) {
  const opensUp = top + height / 2 >= view.height / 2
  const alignedRight = left + width / 2 >= view.width / 2
  const bottom = top + height
  return {
    opensUp,
    alignedRight,
    position: {
      ...(opensUp ? { bottom: view.height - top } : { top: bottom }),
      ...(alignedRight ? { right: view.width - right } : { left }),
    },
    room: {
      height: (opensUp ? top : view.height - bottom) - POPUP_EDGE_MARGIN,
      width: (alignedRight ? right : view.width - left) - POPUP_EDGE_MARGIN,
    },
  }
}
