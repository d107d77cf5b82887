import type { Editor } from 'hugerte'
import { debounce } from 'src/core/concurrency/debounce'
import { TILES } from 'src/stores/editor/tiles/tile-classes'

const PAUSE_MS = 500

/** Undoing goes back to where somebody paused; by itself, HugeRTE would take away all that was written in one go. */
export function markPauses(editor: Editor) {
  const mark = debounce(() => {
    if (editor.removed) return
    editor.undoManager.typing = false
    editor.undoManager.add()
  }, PAUSE_MS)
  editor.on('input', event => {
    if (!event.isComposing) mark()
  })
}

/** In all fields: each language has one anew, and files may still be coming. */
let undone = 0

/** Files that come one after the other are undone at once, and none is lost though somebody writes or undoes meanwhile. */
export function watchUndoing(editor: Editor) {
  const { undoManager } = editor
  /** So many pieces of work are under way that are to be undone whole, unless somebody writes meanwhile. */
  let whole = 0
  let isWritten = false
  /** Whether somebody has undone something since a file came. */
  let isNoted = false
  const countTiles = () => editor.getBody().querySelectorAll(TILES).length
  let tilesBefore = 0
  editor.on('BeforeExecCommand', ({ command }) => {
    if (command.toLowerCase() !== 'undo') return
    tilesBefore = countTiles()
    if (!whole || isNoted) return
    // It would go back behind what has not been noted, and nothing would bring that again.
    isWritten = true
    isNoted = true
    undoManager.add()
  })
  editor.on('Undo', () => {
    if (countTiles() < tilesBefore) undone++
  })
  editor.on('BeforeAddUndo', event => {
    if (event.originalEvent?.type.startsWith('key')) isWritten = true
    if (whole && !isWritten) event.preventDefault()
  })
  editor.on('input', () => void (isWritten = true))
  return {
    together: async <T>(work: () => Promise<T>): Promise<T> => {
      undoManager.add()
      if (!whole) isWritten = false
      isNoted = false
      whole++
      try {
        return await work()
      } finally {
        whole--
        if (!editor.removed) undoManager.add()
      }
    },
    countUndone: () => undone,
    noteArrival: () => void (isNoted = false),
  }
}
