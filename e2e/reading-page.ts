import { toPlainText } from 'src/core/html/plain-text'
import { createContentElement } from 'src/stores/chat/clean-content'
import { cleanPastedHtml } from 'src/stores/editor/pasted-html'

/** As a person reads it on the page. */
function read(content: string | Element): string {
  const place = document.body.appendChild(document.createElement('div'))
  if (typeof content === 'string') place.innerHTML = content
  else place.append(content)
  const text = place.innerText
  place.remove()
  return text
}

const getPastedHtml = async (html: string) => (await cleanPastedHtml(html))!.html

const reading = {
  cleanPastedHtml: getPastedHtml,
  createContentElement,
  onPage: read,
  pasted: async (html: string) => read(await getPastedHtml(html)),
  received: async (html: string) => read(await createContentElement(html)),
  asText: async (html: string) => toPlainText(await createContentElement(html)),
}
export type Reading = typeof reading
Object.assign(globalThis, { reading })
