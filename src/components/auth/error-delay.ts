/** An error that appears while the mouse is down would push the button away from under it. */
export const ERROR_DELAY_MS = 200
