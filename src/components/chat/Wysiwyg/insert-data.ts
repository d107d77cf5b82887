import type { EditorStore } from 'src/stores/editor/editor-store'
import { linkAddresses } from 'src/stores/editor/link-addresses'
import { readDropped } from './dropped-files'
import { cleanPastedHtml, markUpText } from 'src/stores/editor/pasted-html'

/** What was dropped or pasted, with the contents of folders. */
export async function attachDropped(editorStore: EditorStore, data: DataTransfer): Promise<void> {
  const reading = readDropped(data)
  await editorStore._editorFilesStore.addFiles(await reading)
}

export const attachFiles = (editorStore: EditorStore, files: Iterable<File>) =>
  editorStore._editorFilesStore.addFiles(Array.from(files, blob => ({ blob, name: blob.name })))

function escapeText(text: string): string {
  const element = document.createElement('div')
  element.textContent = text
  return element.innerHTML
}

/** What is pasted or dropped: text keeps its structure and loses its looks, everything else is attached. */
export async function insertData(editorStore: EditorStore, data: DataTransfer, isPlain = false): Promise<void> {
  const text = data.getData('text/plain')
  const html = isPlain ? '' : data.getData('text/html')
  const insert = (markup: string) => editorStore.insertContent(linkAddresses(markup))
  // Office programs add a picture of the text; a copied picture has markup, but no text.
  if (!text && data.files.length) await attachDropped(editorStore, data)
  else if (html) insert(await cleanPastedHtml(html))
  else if (/[\t\n]/.test(text)) insert(markUpText(text))
  else if (text) insert(escapeText(text))
}
