import type { CSSProperties } from 'react'
import { ViewerMouseTool as Tool } from 'src/core/viewer/viewer-tools'
import angle from '../pointers/angle.svg'
import arrow from '../pointers/arrow.svg'
import circle from '../pointers/circle.svg'
import ellipse from '../pointers/ellipse.svg'
import freehand from '../pointers/freehand.svg'
import length from '../pointers/length.svg'
import pan from '../pointers/pan.svg'
import rectangle from '../pointers/rectangle.svg'
import stack from '../pointers/stack.svg'
import contrast from '../pointers/window.svg'
import zoom from '../pointers/zoom.svg'

/** The spot in a picture that touches the image: of drawing tools the upper left corner, of others the middle. */
type Pointer = { picture: string; spot: number }

const POINTERS: Readonly<Record<Tool, Pointer>> = {
  [Tool.ZoomUpDown]: { picture: zoom, spot: 14 },
  [Tool.MovePanImg]: { picture: pan, spot: 16 },
  [Tool.MoveStackScroll]: { picture: stack, spot: 16 },
  [Tool.CtrstWindowLevel]: { picture: contrast, spot: 16 },
  [Tool.AntnFreehand]: { picture: freehand, spot: 1 },
  [Tool.AntnArrow]: { picture: arrow, spot: 1 },
  [Tool.AntnRectangle]: { picture: rectangle, spot: 1 },
  [Tool.AntnCircle]: { picture: circle, spot: 1 },
  [Tool.AntnEllipse]: { picture: ellipse, spot: 1 },
  [Tool.AntnLength]: { picture: length, spot: 1 },
  [Tool.AntnAngle]: { picture: angle, spot: 1 },
}

/** Sets `--pointer`: Cornerstone has a cursor of its own for its element, but not for what lies in it. */
export function getPointerStyle(tool: Tool | null): CSSProperties | undefined {
  if (!tool) return undefined
  const { picture, spot } = POINTERS[tool]
  return { '--pointer': `url("${picture}") ${spot} ${spot}, crosshair` } as CSSProperties
}

/** Beside a finger, which covers what it touches. */
export function placePointer(tool: Tool, x: number, y: number) {
  const { picture, spot } = POINTERS[tool]
  return { src: picture, alt: tool, style: { left: x - spot, top: y - spot } }
}
