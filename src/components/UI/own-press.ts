import { useState } from 'react'

/** What a press asks for may need a part of the program or the answer of a server first. */
const PATIENCE_MS = 10_000
/** What only moves or marks something brings up nothing later. */
const AT_ONCE_MS = 100

const CONTROL =
  'a,button,option,select,summary,[type=checkbox],[type=radio],[type=file],[role=button],[role=option],[role^=menuitem]'
const LINES = 'textarea,[contenteditable]'
const TEXT = `input,${LINES}`

let askedUntil = 0

/** Null for what is no press. */
function getPatience(event: Event): number | null {
  const { type, target } = event
  // By its kind, not its class: the field of messages is a page of its own.
  const element = (target as Node | null)?.nodeType === Node.ELEMENT_NODE ? (target as Element) : null
  const isAt = (kinds: string) => Boolean(element?.closest(kinds))
  if (type === 'drop' || type === 'paste') return PATIENCE_MS
  if (type === 'keydown') return getPatienceAfterKey(event as KeyboardEvent, isAt)
  if (type !== 'pointerdown' && isAt(CONTROL)) return PATIENCE_MS
  if (type === 'change') return null // a text that loses the focus says so, too
  // Rows and pictures are no controls, but show a hand.
  return type === 'click' && element && getComputedStyle(element).cursor === 'pointer' ? PATIENCE_MS : AT_ONCE_MS
}

function getPatienceAfterKey(event: KeyboardEvent, isAt: (kinds: string) => boolean): number {
  const { key, ctrlKey, altKey, metaKey } = event
  if (metaKey || (ctrlKey && !altKey)) return PATIENCE_MS
  if (key === 'Enter' && !isAt(LINES)) return PATIENCE_MS
  return isAt(TEXT) && key !== 'Escape' ? 0 : AT_ONCE_MS // whoever writes asks for nothing
}

const hear = (event: Event) => {
  const patience = getPatience(event)
  if (patience !== null) askedUntil = performance.now() + patience
}

/** Has the presses in a window count; one within the page is a window of its own. */
export function hearPresses(place: Window) {
  for (const type of ['pointerdown', 'pointerup', 'click', 'change', 'drop', 'paste', 'keydown']) {
    place.addEventListener(type, hear, { capture: true, passive: true })
  }
}
hearPresses(window)

/** Whether what appears now follows from what somebody has just pressed here, and from nothing else they did since. */
export const isAskedFor = () => performance.now() < askedUntil

/** The same for a component, from its first moment on; `comesByItself` is known for what others bring up. */
export const useIsAsked = (comesByItself?: boolean) => useState(() => !(comesByItself ?? !isAskedFor()))[0]
