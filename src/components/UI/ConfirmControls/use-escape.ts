import type { RefObject } from 'react'
import { useKeyPress } from '../use-key-press'
import { isForDialog, markAnswered } from './shortcut-scope'

/** Closes a dialog that has no button for it; `inside` is any element of it. */
export const useEscape = (inside: RefObject<Element | null>, onClose: () => void) =>
  useKeyPress('Escape', event => {
    if (!inside.current || !isForDialog(event, inside.current)) return
    markAnswered(event)
    onClose()
  })
