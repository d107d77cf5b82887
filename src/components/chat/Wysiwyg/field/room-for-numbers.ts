import type { Editor } from 'hugerte'
import { debounce } from 'src/core/debounce'
import { readLines } from 'src/core/html/number-order'
import { findNumbers } from 'src/core/html/whole-numbers'

const PAUSE_MS = 300
/** HugeRTE is told that it is no part of the text. */
const ROOM = 'data-mce-room'
const ROOMS = Array.from({ length: 16 }, (_, i) => (i + 1) / 2)

/** A cell gets wider, any other text narrower: its lines end elsewhere. */
export const ROOM_STYLES = ROOMS.map(
  room => `:not(td, th)[${ROOM}='${room}'] { padding-inline-end: ${room}em }
    :is(td, th)[${ROOM}='${room}'] { min-width: ${2 * room + 2}em }`,
).join('\n')

type Letter = readonly [text: Node, offset: number]

/** The first and the last letter of each number, by the paragraph or cell in which it stands. */
function findEnds({ dom }: Editor, body: Element) {
  const found = new Map<Element, (readonly [first: Letter, last: Letter])[]>()
  for (const line of readLines(body)) {
    const texts = line.filter(({ nodeValue }) => nodeValue)
    const numbers = findNumbers(texts.map(({ nodeValue }) => nodeValue).join(''))
    const block = numbers.length ? dom.getParent(texts[0], dom.isBlock) : null
    if (!block) continue
    const own = found.get(block) ?? []
    found.set(block, own)
    let [i, start] = [0, 0]
    const find = (at: number): Letter => {
      while (at >= start + texts[i].nodeValue!.length) start += texts[i++].nodeValue!.length
      return [texts[i], at - start]
    }
    for (const { start, end } of numbers) own.push([find(start), find(end - 1)])
  }
  return found
}

function makeRoom(editor: Editor) {
  const body = editor.getBody()
  const ends = findEnds(editor, body)
  const range = editor.dom.createRng()
  const getBox = ([text, offset]: Letter) => {
    range.setStart(text, offset)
    range.setEnd(text, offset + 1)
    return range.getBoundingClientRect()
  }
  const countTorn = (block: Element) =>
    ends.get(block)!.filter(([first, last]) => {
      const { top, height } = getBox(first)
      return getBox(last).top > top + height / 2
    }).length
  const before = body.querySelectorAll(`[${ROOM}]`)
  for (const block of before) block.removeAttribute(ROOM)
  const found = Array.from(ends.keys(), block => ({ block, torn: countTorn(block), room: 0 })).filter(
    ({ torn }) => torn,
  )
  for (const room of ROOMS) {
    const open = found.filter(({ torn }) => torn)
    for (const { block } of open) block.setAttribute(ROOM, String(room))
    for (const part of open) {
      const torn = countTorn(part.block)
      if (torn < part.torn) Object.assign(part, { torn, room })
    }
  }
  // Among many numbers there may be no place for all: then for most of them.
  for (const { block, room } of found) block.setAttribute(ROOM, String(room))
  if (found.length || before.length) editor.dispatch('ResizeContent')
}

/**
 * While somebody writes, too, "1-0-1" and "12 500" stay in one line. In the field, an element around them would lead the
 * caret and undoing astray.
 */
export function leaveRoomForNumbers(editor: Editor) {
  const check = () => {
    if (!editor.removed) makeRoom(editor)
  }
  editor.serializer.addTempAttr(ROOM)
  editor.on('input SetContent ExecCommand Undo Redo', debounce(check, PAUSE_MS))
  new ResizeObserver(() => requestAnimationFrame(check)).observe(editor.getBody())
}
