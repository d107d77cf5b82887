import type { Editor } from 'hugerte'

/** In the component's dialogs too, Enter saves a colour, and a press beside a choice of signs closes it. */
export function teachDialogs(editor: Editor) {
  editor.on('OpenWindow', ({ dialog }) => {
    const data: object = 'getData' in dialog ? dialog.getData() : {}
    const layer = [...document.querySelectorAll<HTMLElement>('.tox-dialog-wrap')].at(-1)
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
