/*
 * Stands in for the writing field in tests, with an editable div and a single Range as its caret,
 * on which insertions, deletions and selections work. Nothing is kept for undoing.
 */
import type { WritingField } from './writing-field'

/** A field of the page itself, in place of the one that people see. */
export function createTestField(html = ''): WritingField {
  const body = document.body.appendChild(document.createElement('div'))
  body.contentEditable = 'true'
  body.innerHTML = html
  let range = document.createRange()
  range.selectNodeContents(body)
  range.collapse(false)
  const run = (change: () => void) => change()
  const insertHtml = (added: string) => {
    const template = document.createElement('template')
    template.innerHTML = added
    range.deleteContents()
    range.insertNode(template.content)
    // The range now encloses what was added; collapsed to its end, it lets the next insertion
    // follow.
    range.collapse(false)
  }
  return {
    body,
    frame: body,
    getPage: () => body.innerHTML,
    getHtml: () => body.innerHTML,
    setHtml: text => (body.innerHTML = text),
    insertHtml,
    focus: () => undefined,
    // Hands out the live range, so whoever changes it moves the caret even without setRange.
    getRange: () => range,
    setRange: chosen => (range = chosen),
    select: element => range.selectNode(element),
    // Other commands do nothing.
    run: command => command === 'delete' && range.deleteContents(),
    linkSelection: (url, title) => insertHtml(`<a href="${url}" title="${title}">${range.toString()}</a>`),
    change: run,
    amend: run,
    together: work => work(),
    countUndone: () => 0,
    fit: () => undefined,
    follow: () => undefined,
    close: () => body.remove(),
  }
}
