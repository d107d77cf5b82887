const TEXT = 'input[type=text]'
const FOCUSABLE = 'input,select,textarea,button:not([disabled])'

/** A finger's keyboard covers the page: it comes when somebody wants to write. */
export const hasKeyboard = () => matchMedia('(pointer: fine)').matches

/** Whoever opens a filter wants to write into it. */
export function findFirst(element: HTMLElement): HTMLElement | null {
  const text = hasKeyboard() ? element.querySelector<HTMLElement>(TEXT) : null
  return text ?? [...element.querySelectorAll<HTMLElement>(FOCUSABLE)].find(other => !other.matches(TEXT)) ?? null
}
