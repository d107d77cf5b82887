/*
 * Puts text in place of form fields, read from their markup and not from what a user has since
 * typed or ticked; a field whose value comes out empty is removed.
 */
import { writeLines } from './lines'

const MARKS: Record<string, [on: string, off: string]> = { checkbox: ['☑', '☐'], radio: ['◉', '○'] }
const MUTE = /^(hidden|password|file|image)$/i

function getChosen(select: Element): string {
  const options = [...select.querySelectorAll('option')]
  const chosen = options.filter(option => option.hasAttribute('selected'))
  // Without a `selected` option, a single select gives its first one, but a `multiple` one gives
  // an empty text.
  return (chosen.length || select.hasAttribute('multiple') ? chosen : options.slice(0, 1))
    .map(option => option.textContent.trim())
    .join(', ')
}

function getValue(field: Element): string {
  const value = field.getAttribute('value') ?? ''
  if (field.nodeName === 'SELECT') return getChosen(field)
  if (field.nodeName === 'TEXTAREA') return field.textContent
  if (field.nodeName !== 'INPUT') return value || field.textContent
  const type = field.getAttribute('type') ?? 'text'
  if (MUTE.test(type)) return ''
  const marks = MARKS[type.toLowerCase()]
  return marks ? marks[field.hasAttribute('checked') ? 0 : 1] : value
}

/** What stands in the fields of a form becomes text. */
export function writeOutFields(root: Element) {
  for (const field of root.querySelectorAll('input, select, textarea, meter, progress')) {
    const value = getValue(field)
    // The spaces keep a value from running into the words beside it. The list from
    // `querySelectorAll` is static, so replacing fields doesn't disturb the loop.
    field.replaceWith(...(value ? [' ', writeLines(value, field.ownerDocument), ' '] : []))
  }
}
