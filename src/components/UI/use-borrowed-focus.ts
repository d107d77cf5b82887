import { type RefObject, useLayoutEffect, useState } from 'react'

const BORROWER = 'data-borrows-focus'

/** Where the focus was before a dialog or popup took it, and the borrower around that place. */
type Loan = { lender: Element | null; scope: Element | null }
const loans = new WeakMap<Element, Loan>()

let lastFocused: Element | null = null
document.addEventListener('focusin', event => {
  lastFocused = event.target as Element
})

const isNowhere = () => !document.activeElement || document.activeElement === document.body

/** Whether the focused element got disabled or removed: nobody meant to leave that. */
const isLost = () =>
  isNowhere() && lastFocused !== null && (!lastFocused.isConnected || lastFocused.matches(':disabled'))

const findFocus = () => (isLost() ? lastFocused : document.activeElement)

/** The ref of what takes the place of other content: whoever pressed a button there goes on here. */
export function catchFocus(element: HTMLElement | null) {
  if (isLost()) element?.focus({ preventScroll: true })
}

/** A popup's action opened a dialog, and the popup is gone: the popup's own opener is meant. */
function findLender(borrower: Element): Element | null {
  let loan = loans.get(borrower)
  while (loan?.scope && !loan.lender?.isConnected) loan = loans.get(loan.scope)
  return loan?.lender ?? null
}

/** Whether the popup or dialog around an element has the focus. */
export const hasFocusAround = (element: Element) =>
  Boolean(element.closest(`[${BORROWER}]`)?.contains(document.activeElement))

type Takes = boolean | ((box: HTMLElement, lender: Element | null) => boolean)

/**
 * Takes the focus while the element is shown, if at all, and gives it back when the element goes with it. `Modal` needs it
 * without Ariakit, and the popups that open one must be known here.
 */
export function useBorrowedFocus<T extends HTMLElement>(element: RefObject<T | null>, takesFocus: Takes = true) {
  const [loan] = useState<Loan>(() => {
    const lender = findFocus()
    return { lender, scope: lender?.closest(`[${BORROWER}]`) ?? null }
  })
  const [takes] = useState(() => takesFocus)

  useLayoutEffect(() => {
    const box = element.current
    if (!box) return
    box.setAttribute(BORROWER, '')
    loans.set(box, loan)
    const isTaken = typeof takes === 'function' ? isNowhere() || takes(box, loan.lender) : takes
    if (isTaken && !box.contains(document.activeElement)) box.focus({ preventScroll: true })
    return () => {
      if (!box.contains(findFocus())) return
      // The lender may be disabled or covered until this change of the page is complete.
      queueMicrotask(() => {
        const lender = findLender(box)
        if (isNowhere() && lender instanceof HTMLElement) lender.focus({ preventScroll: true })
      })
    }
  }, [element, loan, takes])
}
