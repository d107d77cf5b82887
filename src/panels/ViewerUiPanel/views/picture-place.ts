type Size = { width: number; height: number }
type Point = { x: number; y: number }

/** How a picture lies over the middle of its tile: so many times as large as it fits, and moved by so much. */
export type Place = { scale: number } & Point

export const FITTING: Place = { scale: 1, x: 0, y: 0 }
const MAX_SCALE = 32

const limit = (value: number, most: number) => Math.min(Math.max(value, -most), most) || 0 // never -0

/** Its edges don't leave the tile's; what is smaller than the tile stays in the middle. */
function keepInSight({ scale, x, y }: Place, picture: Size, tile: Size): Place {
  const room = (length: number, space: number) => Math.max(0, (length * scale - space) / 2)
  return { scale, x: limit(x, room(picture.width, tile.width)), y: limit(y, room(picture.height, tile.height)) }
}

export const movePicture = (place: Place, { x, y }: Point, picture: Size, tile: Size): Place =>
  keepInSight({ ...place, x: place.x + x, y: place.y + y }, picture, tile)

/** Around a point that keeps its place, counted from the middle of the tile. */
export function zoomPicture(place: Place, factor: number, { x, y }: Point, picture: Size, tile: Size): Place {
  const scale = Math.min(Math.max(place.scale * factor, 1), MAX_SCALE)
  const ratio = scale / place.scale
  return keepInSight({ scale, x: x - (x - place.x) * ratio, y: y - (y - place.y) * ratio }, picture, tile)
}
