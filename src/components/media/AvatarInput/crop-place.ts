import type { Area, MediaSize, Point } from 'react-easy-crop'

/** Pixels across the circle. */
export const CROP_AREA_SIZE = 120

type Shown = Pick<MediaSize, 'width' | 'height'>

const clamp = (value: number, limit: number) => Math.min(Math.max(value, -limit), limit)

/** The picture's edge goes as far as the middle of the circle. `shown`: its size on the screen before it is enlarged. */
export const keepInReach = ({ x, y }: Point, zoom: number, { width, height }: Shown): Point => ({
  x: clamp(x, (width * zoom) / 2),
  y: clamp(y, (height * zoom) / 2),
})

/** Half the circle is the least that a picture may fill. */
export const isZoomPossible = (zoom: number, { width, height }: Shown) =>
  zoom * Math.max(width, height) >= CROP_AREA_SIZE / 2

/** A face photographed from near is larger than the circle, so at first more than the circle is shown. */
export const getFirstZoom = ({ width, height }: Shown) => Math.min(1, (1.5 * CROP_AREA_SIZE) / Math.min(width, height))

export type { Area, MediaSize, Point }
