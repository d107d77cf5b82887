/** The drag kit speaks English to screen readers. Whoever uses one has menus in place of dragging. */
export const QUIET_DRAG = {
  announcements: {
    onDragStart: () => undefined,
    onDragOver: () => undefined,
    onDragEnd: () => undefined,
    onDragCancel: () => undefined,
  },
  screenReaderInstructions: { draggable: '' },
}

/** Pixels that the pointer moves before a press becomes a drag. */
export const DRAG_DISTANCE = 3
