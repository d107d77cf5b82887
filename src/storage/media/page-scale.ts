/** Browsers draw nothing on larger ones. */
const MAX_CANVAS_PIXELS = 4096 * 4096
const MAX_CANVAS_SIDE = 16_384

/** At which a whole page can be drawn: documents may claim any size. */
export const getLargestScale = ({ width, height }: { width: number; height: number }): number =>
  Math.min(Math.sqrt(MAX_CANVAS_PIXELS / (width * height)), MAX_CANVAS_SIDE / Math.max(width, height))
