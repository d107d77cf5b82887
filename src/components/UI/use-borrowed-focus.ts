import { type RefObject, useLayoutEffect, useState } from 'react'

const BORROWER = 'data-borrows-focus'

/** Where the focus was before a dialog or popup took it. */
const lenders = new WeakMap<Element, Element | null>()

/** Takes the focus while the element is shown, and gives it back when the element goes with it. */
export function useBorrowedFocus<T extends HTMLElement>(
  element: RefObject<T | null>,
  wants: (before: Element | null) => boolean = () => true,
) {
  const [before] = useState(() => document.activeElement)
  const [takes] = useState(() => wants(before))
  const [scope] = useState(() => before?.closest(`[${BORROWER}]`))

  useLayoutEffect(() => {
    const box = element.current
    if (!box) return
    box.setAttribute(BORROWER, '')
    lenders.set(box, before)
    if (takes && !box.contains(document.activeElement)) box.focus({ preventScroll: true })
    return () => {
      if (!box.contains(document.activeElement)) return
      // A popup's action opened this dialog, and the popup is gone: the popup's own opener gets the focus.
      const lender = before?.isConnected || !scope ? before : lenders.get(scope)
      if (lender instanceof HTMLElement) lender.focus({ preventScroll: true })
    }
  }, [element, before, takes, scope])
}
