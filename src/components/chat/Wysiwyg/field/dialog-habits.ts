import type { Editor } from 'hugerte'
import { labelled } from 'src/core/language/i18n'

/** The component names a list by its label alone: what is chosen would not be heard. */
function nameChoice(list: HTMLElement) {
  const label = list.getAttribute('aria-label') ?? ''
  const name = () => list.setAttribute('aria-label', labelled(label, list.textContent ?? ''))
  name()
  new MutationObserver(name).observe(list, { childList: true, characterData: true, subtree: true })
}

/** In the component's dialogs too, Enter saves a colour, and a press beside a choice of signs closes it. */
export function teachDialogs(editor: Editor) {
  editor.on('OpenWindow', ({ dialog }) => {
    const data: object = 'getData' in dialog ? dialog.getData() : {}
    const layer = [...document.querySelectorAll<HTMLElement>('.tox-dialog-wrap')].at(-1)
    for (const list of layer?.querySelectorAll<HTMLElement>('.tox-listbox') ?? []) nameChoice(list)
    if ('results' in data) {
      layer?.querySelector('.tox-dialog-wrap__backdrop')?.addEventListener('click', () => dialog.close())
    }
    if (!('colorpicker' in data)) return
    layer?.addEventListener('keydown', event => {
      if (event.key !== 'Enter' || !(event.target instanceof HTMLInputElement)) return
      event.preventDefault()
      event.target.blur() // takes over what was typed
      ;[...layer.querySelectorAll<HTMLElement>('.tox-dialog__footer .tox-button')].at(-1)?.click()
    })
  })
}
