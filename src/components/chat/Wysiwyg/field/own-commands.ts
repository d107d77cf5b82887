/*
 * Shows the field's content in a dialog, and separately gathers what the system clipboard holds
 * into a DataTransfer, the form in which paste events deliver it.
 */
import type { Editor } from 'hugerte'
import { BaseStore } from 'src/core/base-store'
import { translate } from 'src/core/i18n'

/** The text as its receivers see it: nothing in it can be pressed or changed. */
export function openPreview(editor: Editor) {
  const { head, body, documentElement } = editor.getDoc()
  // The preview's frame is a document of its own and inherits no styles, so the field's style
  // elements go along.
  const styles = [...head.querySelectorAll('style')].map(style => style.outerHTML).join('')
  // Encoded because a quoted font name in the style would otherwise end the attribute.
  const root = `<html style="${editor.dom.encode(documentElement.style.cssText)}">`
  const text = `<body class="${body.className}" style="pointer-events: none">${editor.getContent()}</body>`
  editor.windowManager.open({
    title: translate('buttons.preview'),
    size: 'large',
    body: {
      type: 'panel',
      items: [{ name: 'preview', type: 'iframe', sandboxed: true, transparent: false }],
    },
    buttons: [{ type: 'cancel', name: 'close', text: translate('buttons.close'), primary: true }],
    initialData: { preview: `<!DOCTYPE html>${root}<head>${styles}</head>${text}</html>` },
  })
}

/** For the menus: keys and the browser's own menu bring the data with them. */
export async function readClipboard(): Promise<DataTransfer | null> {
  const data = new DataTransfer()
  try {
    for (const item of await navigator.clipboard.read()) {
      for (const type of item.types) {
        const blob = await item.getType(type)
        // Text can be read back by its type; anything else becomes a file named after it,
        // "image/png" as "image.png".
        if (type.startsWith('text/')) data.setData(type, await blob.text())
        else data.items.add(new File([blob], type.replace('/', '.'), { type }))
      }
    }
    return data
  } catch {
    // One failed read discards what was gathered before it.
    BaseStore.emitWarning({ message: 'flash.warnings.paste_by_keys' })
    return null
  }
}
