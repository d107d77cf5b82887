/*
 * Holds the table that ties keys to what they do, for the list of shortcuts to print and for a key
 * handler to act on. Small helpers build the rows, and each row gets the viewport and the board
 * only when it is carried out, so the table itself keeps no state.
 */
import type { KeyUnder, TextKey } from 'src/core/language/i18n'
import { ViewerAction as Action } from 'src/core/viewer/viewer-tools'
import type { CsRendererViewportStore } from 'src/stores/viewer/images/cs-renderer-viewport-store'
import type { ViewerBoard } from 'src/stores/viewer/viewer-board'

type Shortcut = {
  label: TextKey
  /** As the browser names it; letters count in both sizes. */
  key: string
  /** For keys that have a word on them. */
  keyLabel?: TextKey
  /**
   * True for what needs a series; the list leaves these rows out for a picture.
   */
  dicomOnly: boolean
  act: (viewport: CsRendererViewportStore, board: ViewerBoard) => unknown
}

type Name = KeyUnder<'content.labels.viewer_shortcut'>
const text = (name: Name): TextKey => `content.labels.viewer_shortcut_${name}`

/**
 * Without a keyLabel the key itself is printed, so keys such as the space bar need one.
 */
const image = (label: Name, key: string, act: Shortcut['act'], keyLabel?: Name): Shortcut => ({
  ...{ label: text(label), key, act, dicomOnly: false },
  keyLabel: keyLabel && text(keyLabel),
})
/**
 * Takes the same arguments as the helper above. The flag has to come after the spread, or the
 * false in there would win.
 */
const series: typeof image = (...row) => ({ ...image(...row), dicomOnly: true })
/**
 * Fixes the action now and takes the viewport at the time of the press.
 */
const does =
  (action: Action): Shortcut['act'] =>
  viewport =>
    viewport.applyAction(action)
/**
 * Counts from the index at the time of the press: at 5, one step back asks for 4. No limit is
 * applied here, so at 0 it asks for -1, just as the last image is asked for with infinity.
 */
const goes =
  (steps: number): Shortcut['act'] =>
  viewport =>
    viewport.updateStackIndex(viewport.oStackIndex + steps)

/** What the keys do with the image in the active tile. */
export const VIEWER_SHORTCUTS: readonly Shortcut[] = [
  image('zoom_in', '+', viewport => viewport.zoomIn()),
  image('zoom_out', '-', viewport => viewport.zoomOut()),
  image('zoom_to_fit', '=', does(Action.ZoomFitScreen)),
  image('rotate_right', 'R', does(Action.MoveTurn90Right)),
  image('rotate_left', 'L', does(Action.MoveTurn90Left)),
  image('flip_horizontally', 'H', does(Action.MoveFlipH)),
  image('flip_vertically', 'V', does(Action.MoveFlipV)),
  image('invert', 'I', does(Action.CtrstInvert)),
  series('next_image', 'ArrowDown', goes(1), 'key_down_arrow'),
  series('previous_image', 'ArrowUp', goes(-1), 'key_up_arrow'),
  series('previous_series', 'PageUp', (_, board) => board.paging.movePrevSeries(), 'key_page_up'),
  series('next_series', 'PageDown', (_, board) => board.paging.moveNextSeries(), 'key_page_down'),
  series('first_image', 'Home', viewport => viewport.updateStackIndex(0), 'key_home'),
  series('last_image', 'End', viewport => viewport.updateStackIndex(Number.POSITIVE_INFINITY), 'key_end'),
  image('reset', ' ', does(Action.MiscReset), 'key_space'),
]
