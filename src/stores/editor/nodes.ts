/** The field has a page of its own, whose elements are none of this page's classes: `instanceof` would deny them. */
export const isElement = (node: Node | null | undefined): node is HTMLElement => node?.nodeType === Node.ELEMENT_NODE

/** What a range begins with: the chosen element, or the one around the caret. */
export function getElementAt({ startContainer, startOffset, collapsed }: Range): HTMLElement | null {
  const chosen = collapsed ? null : startContainer.childNodes[startOffset]
  if (isElement(chosen)) return chosen
  return isElement(startContainer) ? startContainer : startContainer.parentElement
}
