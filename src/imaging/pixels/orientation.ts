type Vector = readonly number[]

/** The letters at the edges of an image; each names the side of the patient that lies there. */
export type Sides = { top: string; right: string; bottom: string; left: string }

/** What grows along the axes of the patient: towards the left hand, the back and the head. */
const AXES = ['RL', 'AP', 'FH']
const OPPOSITES: Readonly<Record<string, string>> = { R: 'L', L: 'R', A: 'P', P: 'A', F: 'H', H: 'F' }

/** The side to which a direction leads most. */
function findSide(direction: Vector): string {
  const sizes = direction.map(Math.abs)
  const axis = sizes.indexOf(Math.max(...sizes))
  return AXES[axis][direction[axis] > 0 ? 1 : 0]
}

/** Towards which sides the rows and the columns of an image lead; null for what no side can be told of. */
export function readImageSides(cosines: Vector, patientOrientation: string): [string, string] | null {
  const [row, column] = [cosines.slice(0, 3), cosines.slice(3, 6)]
  const isDirection = (vector: Vector) => vector.length === 3 && Math.abs(Math.hypot(...vector) - 1) < 0.1
  if (isDirection(row) && isDirection(column)) return [findSide(row), findSide(column)]
  const [right, bottom] = patientOrientation.split('\\').map(letters => letters.trim().charAt(0))
  return OPPOSITES[right] && OPPOSITES[bottom] ? [right, bottom] : null
}

/**
 * `right` and `down` are directions on the screen, as they lead along the rows and the columns of the image: it may be
 * turned and mirrored.
 */
export function findSides(image: readonly [string, string], right: Vector, down: Vector): Sides {
  const findEdge = ([alongRow, alongColumn]: Vector) => {
    const isRow = Math.abs(alongRow) >= Math.abs(alongColumn)
    const side = image[isRow ? 0 : 1]
    return (isRow ? alongRow : alongColumn) > 0 ? side : OPPOSITES[side]
  }
  const [rightSide, bottomSide] = [findEdge(right), findEdge(down)]
  return { top: OPPOSITES[bottomSide], right: rightSide, bottom: bottomSide, left: OPPOSITES[rightSide] }
}
