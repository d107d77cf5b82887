/** A text of several lines takes the key for itself, too. */
const ACTS_ON_ENTER = 'button,a[href],summary,textarea,[role="button"],[role^="menuitem"],[role="tab"]'

// Several dialogs may answer one press; a press that something else has dealt with is over.
const answered = new WeakSet<Event>()

const covers = new WeakMap<Event, Element[]>()

/** The answer of the uppermost dialog uncovers the next one, which the same press is not meant for. */
function wasCovered(dialog: Element, event: Event): boolean {
  const elements = covers.get(event) ?? [...document.querySelectorAll('[inert]')]
  covers.set(event, elements)
  return elements.some(element => element.contains(dialog))
}

/** Whoever has gone to something in a dialog that came by itself means it; one that has only taken the focus may be left. */
function isNoticed(dialog: Element, { key, target }: KeyboardEvent): boolean {
  const unasked = dialog.closest<HTMLFieldSetElement>('[data-unasked]')
  if (!unasked) return true
  const box = unasked.querySelector('[role=dialog]')
  return !unasked.disabled && unasked.contains(target as Node) && (key === 'Escape' || target !== box)
}

/**
 * Whether a key press is meant for a dialog: not one that presses a button, composes a character or repeats from an
 * earlier press, and not one in another panel than the dialog's.
 */
export function isForDialog(event: KeyboardEvent, dialog: Element): boolean {
  if (event.repeat || event.isComposing || (event.defaultPrevented && !answered.has(event))) return false
  if (wasCovered(dialog, event) || !isNoticed(dialog, event)) return false
  const target = event.target instanceof Element ? event.target : null
  if (event.key === 'Enter' && target?.closest(ACTS_ON_ENTER)) return false
  const panel = target?.closest('[data-panel]')
  return !panel || panel === dialog.closest('[data-panel]')
}

/** Keeps the press from submitting a form as well. */
export function markAnswered(event: KeyboardEvent) {
  answered.add(event)
  event.preventDefault()
}
