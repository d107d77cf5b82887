import { PAGE_HEIGHT } from './document-page'
import type { Box, Piece } from './document-pieces'

/** What may not be cut. */
export const getLines = (piece: Piece): Box[] =>
  piece.kind === 'drawn' ? piece.lines : piece.kind === 'area' ? [] : [piece]

/** A page holds what begins on it, each line whole: `foot` is where the last one ends. */
export type Page = { start: number; end: number; foot: number }

export const isOn = ({ start, end }: Page, { top }: Box) => top < end && (top >= start || start === 0)

/** Close lines reach a little into each other. */
const isMostlyBelow = ({ top, bottom }: Box, limit: number) => (top + bottom) / 2 > limit

/** The pages of a text: no line and no picture is cut, and what stands side by side stays so. */
export function findPages(lines: Box[]): Page[] {
  const last = lines.reduce((end, { bottom }) => Math.max(end, bottom), 0)
  const starts = [0]
  for (let start = 0; start + PAGE_HEIGHT < last; starts.push(start)) {
    const moveUp = (limit: number, isCut: (line: Box) => boolean) =>
      lines.reduce((end, line) => (line.top > start && line.top < end && isCut(line) ? line.top : end), limit)
    const edge = start + PAGE_HEIGHT
    const cut = moveUp(edge, ({ bottom }) => bottom > edge + 0.5)
    const pullAlong = (limit: number) => moveUp(limit, line => isMostlyBelow(line, limit))
    const nearest = pullAlong(cut)
    let next = nearest
    for (let limit = cut; next < limit; ) [limit, next] = [next, pullAlong(next)]
    // Columns of text may have no gap in common.
    start = next > start + PAGE_HEIGHT / 2 ? next : nearest
  }
  return starts.map((start, i) => {
    const page = { start, end: starts[i + 1] ?? Infinity, foot: 0 }
    return { ...page, foot: lines.reduce((foot, line) => (isOn(page, line) ? Math.max(foot, line.bottom) : foot), 0) }
  })
}
