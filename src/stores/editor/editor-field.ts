/** The end of the last paragraph, where somebody would go on writing. */
function getEnd(field: HTMLElement): Range {
  const range = document.createRange()
  range.selectNodeContents(field.querySelector(':scope > p:last-child') ?? field)
  if (range.endContainer.lastChild?.nodeName === 'BR') range.setEndBefore(range.endContainer.lastChild)
  range.collapse(false)
  return range
}

/** Whether a word stands right before a place. */
function followsWord({ startContainer, startOffset }: Range): boolean {
  if (startContainer.nodeType === Node.TEXT_NODE) return /\S/.test(startContainer.nodeValue!.slice(0, startOffset))
  const before = startContainer.childNodes[startOffset - 1]
  return before instanceof HTMLElement
    ? before.isContentEditable && !!before.textContent.trim()
    : !!before?.nodeValue?.trim()
}

/** At the caret; the browser's own command would put what can't be edited behind the paragraph. */
export function insertIntoField(field: HTMLElement, html: string) {
  const selection = getSelection()
  const hasCaret = document.activeElement === field && selection?.rangeCount
  const range = hasCaret ? selection.getRangeAt(0) : getEnd(field)
  range.deleteContents()
  const template = document.createElement('template')
  template.innerHTML = html
  // Beside a picture, a single line of text looks lost.
  if (template.content.querySelector('[data-url] > img') && followsWord(range))
    template.content.prepend(document.createElement('br'))
  const last = template.content.lastChild
  let line: Node | null = template.content.querySelector('p') && range.startContainer
  while (line && line.parentNode !== field) line = line.parentNode
  // Paragraphs follow the one in which the caret stands.
  if (line) (line as ChildNode).after(template.content)
  else range.insertNode(template.content)
  if (hasCaret && last) selection.collapse(last, last.nodeValue?.length ?? last.childNodes.length)
}

/** Browsers write down how text looks when they join it, and put lists into paragraphs, where none may stand. */
export function tidyField(field: HTMLElement) {
  for (const styled of field.querySelectorAll('[style]')) styled.removeAttribute('style')
  const misplaced = field.querySelectorAll('p > ul, p > ol')
  if (!misplaced.length) return
  const selection = getSelection()
  const { anchorNode, anchorOffset } = selection ?? {}
  for (const { parentElement } of misplaced) parentElement?.replaceWith(...parentElement.childNodes)
  if (anchorNode && field.contains(anchorNode)) selection?.collapse(anchorNode, anchorOffset)
}
