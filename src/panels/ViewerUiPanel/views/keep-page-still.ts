const prevent = (event: Event) => event.preventDefault()

/**
 * For what a finger moves by itself. After a quick swipe Chrome lets the page glide on, though nothing of it can be seen: the
 * next touch, wherever it is, would only stop that. Answers what ends it.
 */
export function keepPageStill(element: HTMLElement) {
  element.addEventListener('touchmove', prevent, { passive: false })
  return () => element.removeEventListener('touchmove', prevent)
}
