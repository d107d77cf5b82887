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

function getPatience(event: Event): number {
  const target = event.target as Node | null
  // By its kind, not its class: the field of messages is a page of its own.
  const isAt = (kinds: string) => target?.nodeType === Node.ELEMENT_NODE && !!(target as Element).closest(kinds)
  if (event.type === 'drop' || event.type === 'paste') return PATIENCE_MS
  if (event.type !== 'keydown') return event.type !== 'pointerdown' && isAt(CONTROL) ? PATIENCE_MS : AT_ONCE_MS
  const { key, ctrlKey, altKey, metaKey } = event as KeyboardEvent
  if (metaKey || (ctrlKey && !altKey)) return PATIENCE_MS
  if (key === 'Enter' && !isAt(LINES)) return PATIENCE_MS
  return isAt(TEXT) && key !== 'Escape' ? 0 : AT_ONCE_MS // whoever writes asks for nothing
}

const hear = (event: Event) => {
  askedUntil = performance.now() + getPatience(event)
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
