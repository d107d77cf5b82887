import { isOpenableUrl } from 'src/core/external-url'
import type { EditorStore } from 'src/stores/editor/editor-store'
import { cleanPastedHtml, markUpText } from 'src/stores/editor/pasted-html'

export const attachFiles = (editorStore: EditorStore, files: Iterable<File>) =>
  editorStore._editorFilesStore.addFiles(Array.from(files, blob => ({ blob, name: blob.name })))

/** In characters. */
const LONG = 2000

/** Browsers weigh each new line against all others, which takes minutes for a long letter; in a box they are one. */
const insertMarkup = (html: string) =>
  document.execCommand('insertHTML', false, html.length > LONG ? `<div>${html}</div>` : html)

/** What is pasted or dropped: text keeps its structure and loses its looks, everything else is attached. */
export async function insertData(editorStore: EditorStore, data: DataTransfer): Promise<void> {
  const text = data.getData('text/plain')
  const html = data.getData('text/html')
  // Office programs add a picture of the text; a copied picture has markup, but no text.
  if (!text && data.files.length) await attachFiles(editorStore, data.files)
  else if (html) insertMarkup(await cleanPastedHtml(html))
  else if (/[\t\n]/.test(text)) insertMarkup(markUpText(text))
  else if (text) document.execCommand('insertText', false, text)
}

/** False when the text is no address. */
export function insertLink(editorStore: EditorStore, selected: Range | null, text: string): boolean {
  const url = [text, `https://${text}`].find(isOpenableUrl)
  if (!url) return false
  const selection = getSelection()
  editorStore.oEditor?.focus()
  if (selected) {
    selection?.removeAllRanges()
    selection?.addRange(selected)
  }
  if (selected && !selected.collapsed) document.execCommand('createLink', false, url)
  else {
    const link = document.createElement('a')
    link.href = url
    link.textContent = text
    editorStore.insertContent(link.outerHTML, true)
  }
  return true
}
