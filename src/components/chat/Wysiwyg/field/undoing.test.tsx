import { expect, onTestFinished, test, vi } from 'vitest'

/** HugeRTE looks at it when it is loaded, and the test's page has none. */
vi.hoisted(() => Object.defineProperty(document, 'compatMode', { value: 'CSS1Compat', configurable: true }))

import { hugerte } from './component'
import { toField } from './create-field'

test('files that come while somebody writes are still there when that is undone and done again', async () => {
  const target = document.body.appendChild(document.createElement('div'))
  const options = { inline: true, skin: false, content_css: false, menubar: false, toolbar: false } as const
  // The test's page can't clean markup.
  const [editor] = await hugerte.init({ ...options, target, xss_sanitization: false })
  onTestFinished(() => editor.remove())
  const field = toField(editor)
  field.setHtml('<p>Findings</p>')
  const add = (text: string) => {
    field.body.querySelector('p')!.append(text)
    field.fit()
  }
  await field.together(async () => {
    field.change(() => add(' [first]'))
    editor.dispatch('input')
    add(' today')
    editor.undoManager.add() // somebody pauses
    add(' [second]')
    field.run('Undo')
    field.run('Redo')
    expect(field.body.textContent).toBe('Findings [first] today [second]')
  })
  for (let i = 0; i < 3; i++) field.run('Undo')
  expect(field.body.textContent).toBe('Findings')
})
