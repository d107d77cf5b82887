/*
 * Turns what is pasted or dropped into content of the editor: text, foreign markup, the composer's
 * own copies, or files. The data transfer is read before the first wait, and the caret and the
 * place for files are kept at the same moment, so that late results go where the paste happened.
 * Longer work runs inside whileLoading, whose isOver tells after a wait whether the message has
 * gone; late files are then reported and late text is not inserted. Dropped and pasted files end
 * in addRead, which first waits for the contents of folders.
 */
import { BaseStore } from 'src/core/base/base-store'
import { readOwnHtml } from 'src/core/html/clipboard-html'
import { LINE_BREAK } from 'src/core/html/lines'
import { removeTurns } from 'src/core/html/number-order'
import { isOpenableUrl } from 'src/core/addresses/external-url'
import { parseHtml } from 'src/stores/editor/draft-html'
import { type AddedFile, reportLate } from 'src/stores/editor/editor-files-store'
import type { EditorStore } from 'src/stores/editor/editor-store'
import { getInsertKind, HTML_MIME, InsertKind, sortByKind, TEXT_MIME } from 'src/stores/editor/insert-kind'
import { linkAddresses } from 'src/stores/editor/link-addresses'
import { markUpText } from 'src/stores/editor/pasted-html'
import { insertPhoneFile, mayBePhoneFile } from 'src/stores/editor/phone-clipboard'
import { createElementMaker } from 'src/stores/editor/tiles/make-element'
import { readDropped } from './dropped-files'

/** What was dropped or pasted, with the contents of folders. */
export async function attachDropped(editorStore: EditorStore, data: DataTransfer): Promise<void> {
  const dropped = readDropped(data)
  await editorStore.whileLoading(isOver => addRead(editorStore, dropped, isOver))
}

/** A disc takes long to list: its files belong to the message that they were dropped on. */
async function addRead(
  { _editorFilesStore, _session }: EditorStore,
  reading: Promise<AddedFile[]>,
  isOver: () => boolean,
  insert = _editorFilesStore.keepPlace(),
) {
  // An omitted insert is filled in before this wait, so the place is that of the drop, not where
  // the caret is when the list arrives.
  const files = await reading
  if (isOver()) reportLate(_session, files)
  else await _editorFilesStore.addFiles(files, insert)
}

export const attachFiles = (editorStore: EditorStore, files: Iterable<File>) =>
  editorStore._editorFilesStore.addFiles(Array.from(files, blob => ({ blob, name: blob.name })))

/**
 * Text with tabs or line breaks goes to markUpText. A lone address that can be opened becomes a
 * link as a whole. In other text, all but the last of several spaces become no-break ones, since
 * HTML shows a run as one: three turn into two no-break spaces and a plain one.
 */
function markUpPlainText(text: string): string {
  if (text.includes('\t') || LINE_BREAK.test(text)) return linkAddresses(markUpText(text))
  const make = createElementMaker()
  const address = text.trim()
  const isAddress = !/\s/.test(address) && isOpenableUrl(address)
  return isAddress
    ? make('a', { href: address }, address).outerHTML
    : linkAddresses(make('p', {}, text.replace(/ (?= )/g, '\u00a0')).innerHTML)
}

/** Nobody will shorten a text that is so many times as long as a message can be, and HugeRTE would stand still over it. */
const TOO_LONG = 10

function refuseTooLong({ _root }: EditorStore, text: string): boolean {
  const limit = _root.settingsStore.oGeneralSettings.maxCharactersCount
  // A limit of 1000 lets 10,000 characters through and refuses 10,001.
  const isRefused = text.length > limit * TOO_LONG
  if (isRefused) BaseStore.emitWarning({ flash: true, message: 'flash.errors.max_character_limit', options: { limit } })
  return isRefused
}

/** What is pasted or dropped. The data is only there while the event is handled. */
export async function insertData(editorStore: EditorStore, data: DataTransfer, isPlain = false): Promise<void> {
  const text = data.getData(TEXT_MIME)
  const html = isPlain ? '' : data.getData(HTML_MIME)
  const own = isPlain ? null : readOwnHtml(data)
  const files = [...data.files]
  const dropped = readDropped(data)
  const isOnPhone = mayBePhoneFile(data)
  const isFilled = data.types.length > 0
  const texts = import('src/stores/editor/insert-text')
  const insert = editorStore.keepCaret()
  const insertFiles = editorStore._editorFilesStore.keepPlace()
  const insertText = () => {
    if (!refuseTooLong(editorStore, text)) insert(markUpPlainText(removeTurns(text)))
  }
  // Plain text alone needs nothing that has to be waited for and goes in at once, within the
  // event.
  if (text && !html && !own && !files.length && !isOnPhone) return insertText()

  await editorStore.whileLoading(async isOver => {
    if (own) {
      const { insertCopy } = await texts
      return isOver() ? undefined : insertCopy(editorStore, own, insert, insertFiles)
    }
    if (isOnPhone && (await insertPhoneFile(editorStore, isOver))) return

    // A copied picture has markup, but no text.
    const shown = parseHtml(html).textContent
    const hasText = Boolean(text.trim() || shown.trim())
    // Markup and text beside files count only if there are words to see: a copied picture with
    // markup but no text leaves just the file.
    const items = sortByKind([
      ...files.map(({ type }) => ({ isFile: true, mimeType: type })),
      ...(html && (hasText || !files.length) ? [{ isFile: false, mimeType: HTML_MIME }] : []),
      ...(text && (hasText || !files.length) ? [{ isFile: false, mimeType: TEXT_MIME }] : []),
    ])
    const forms = [...new Set(items.map(({ mimeType }) => mimeType))]
    const isAsked = getInsertKind(items) === InsertKind.SeveralForms
    const form = isAsked ? await editorStore._editorFilesStore.questions.askForForm(forms) : forms[0]
    if (form === undefined && isFilled)
      BaseStore.emitError({ flash: true, message: 'flash.errors.unsupported_paste_type' })
    // An empty list of forms gives undefined, which is reported above if the data named any type;
    // null ends the paste without a notice.
    if (form === null || form === undefined) return
    if (files.length && (!isAsked || files.some(({ type }) => type === form))) {
      // After a question, only files of the chosen type are taken; without one, all of them are,
      // including what folders hold.
      const given = isAsked ? dropped.then(found => found.filter(({ blob }) => blob.type === form)) : dropped
      return addRead(editorStore, given, isOver, insertFiles)
    }
    if (form !== HTML_MIME) {
      if (!isOver()) insertText()
      return
    }
    // Measured by the visible text, as markup can be many times longer than what it shows.
    if (refuseTooLong(editorStore, shown)) return
    const { insertForeignHtml } = await texts
    if (!isOver()) await insertForeignHtml(editorStore, html, insert)
  })
}
