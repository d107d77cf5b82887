import type { Editor } from 'hugerte'
import emojis from 'hugerte/plugins/emoticons/js/emojis.min.js?url'
import { COMPOSER_MIME } from 'src/core/html/clipboard-html'
import { writeOutTypedSymbols } from 'src/core/html/symbol-fonts'
import { attempt } from 'src/components/attempt'
import { loadGlyphs } from 'src/components/UI/Icon/glyph'
import { hearPresses } from 'src/components/UI/own-press'
import { printPage } from 'src/components/UI/print-element'
import { Environment } from 'src/core/environment/environment'
import { orNothing } from 'src/core/failures/failures'
import { type KeyUnder, translate } from 'src/core/language/i18n'
import type { Language } from 'src/core/language/languages'
import { getReadingDirection } from 'src/core/language/reading-direction'
import { getTableDirection, keepColumns, parseHtml } from 'src/stores/editor/draft-html'
import { widenOverTiles } from 'src/stores/editor/edge-selection'
import { TILES } from 'src/stores/editor/tiles/tile-classes'
import type { WritingField } from 'src/stores/editor/writing-field'
import { listColours } from './colours'
import { hugerte } from './component'
import { addControls, type FieldActions } from './controls'
import { teachDialogs } from './dialog-habits'
import { loadFieldLanguage } from './field-languages'
import { FONTS } from './fonts'
import { FIELD_OPTIONS, MENUS } from './field-options'
import { readClipboard } from './read-clipboard'
import { markPauses, watchUndoing } from './undoing'
import letterStyles from 'src/core/html/letter.css?inline'
import textStyles from './text.css?inline'
import tileIcons from './tile-icons.css?inline'
import tileStyles from './tiles.css?inline'
import fontStyles from '@fontsource-variable/ibm-plex-sans/wght.css?inline'
import roles from 'src/components/UI/theme/roles.css?inline'

export type FieldEvents = {
  onChange: () => void
  onSend: () => void
  onClick: (event: MouseEvent) => void
  /** The pointer has come over an element. */
  onPoint: (target: Element) => void
  onKeyDown: (event: KeyboardEvent) => void
  /** Something is pasted or dropped; `isPlain`: only its text is wanted. */
  onData: (data: DataTransfer, isPlain: boolean) => void
  /** Something was copied or cut out. */
  onCopy: (data: DataTransfer) => void
}

type FieldSetup = {
  /** Empty; the field fills it. */
  holder: HTMLElement
  /** Comes when the holder leaves the page. */
  end: AbortSignal
  language: Language
  actions: FieldActions
  events: FieldEvents
  /** The last choice of each button that offers several. */
  chosen: Map<string, string>
}

/** HugeRTE's own marks have no place in a message. */
function cleanHtml(html: string): string {
  const body = parseHtml(html)
  // They hold the look that the next letter will have.
  for (const caret of body.querySelectorAll('#_mce_caret')) caret.replaceWith(...caret.childNodes)
  for (const element of body.querySelectorAll('*')) {
    for (const name of element.getAttributeNames()) if (name.startsWith('data-mce-')) element.removeAttribute(name)
    const marks = [...element.classList].filter(name => name.startsWith('mce-'))
    if (!marks.length) continue
    element.classList.remove(...marks)
    if (!element.className) element.removeAttribute('class')
  }
  return body.innerHTML
}

/** All of the text on a page of its own, with its looks. */
function getPage(editor: Editor): string {
  const { head, body, documentElement: root } = editor.getDoc()
  const styles = [...head.querySelectorAll('style')].map(style => style.outerHTML).join('')
  const look = `<html style="${editor.dom.encode(root.style.cssText)}">`
  const text = parseHtml(editor.getContent())
  keepColumns(text)
  return `<!DOCTYPE html>${look}<head>${styles}</head><body class="${body.className}">${text.innerHTML}</body></html>`
}

/** The field as the rest of the app knows it. */
export function toField(editor: Editor): WritingField {
  const { selection, undoManager } = editor
  const undoing = watchUndoing(editor)
  return {
    body: editor.getBody(),
    frame: editor.iframeElement!,
    getPage: () => getPage(editor),
    getHtml: () => cleanHtml(editor.getContent({ format: 'raw' })),
    setHtml: html => {
      editor.setContent(html)
      undoManager.reset()
    },
    insertHtml: html => editor.insertContent(html),
    focus: () => editor.focus(),
    getRange: () => selection.getRng(),
    setRange: range => selection.setRng(range),
    select: element => selection.select(element),
    run: command => void editor.execCommand(command),
    linkSelection: (href, title) => {
      editor.execCommand('mceInsertLink', false, { href, title: title || null })
      const link = selection.getEnd().closest('a') ?? selection.getNode().querySelector('a:last-of-type')
      if (!link) return
      const behind = editor.dom.createRng()
      behind.setStartAfter(link)
      selection.setRng(behind)
    },
    change: change => void undoManager.transact(change),
    amend: change => {
      undoManager.ignore(change)
      editor.nodeChanged()
    },
    together: undoing.together,
    countUndone: undoing.countUndone,
    // Its command would be a step of undoing.
    fit: () => {
      undoing.noteArrival()
      editor.dispatch('ResizeContent')
    },
    follow: () => void editor.dispatch('ScrollWindow'),
    close: () => editor.remove(),
  }
}

/** Copied in a field, plain text comes back by itself; what stands for something else has to be found first. */
const needsCare = (data: DataTransfer) => /<img|<span[^>]*\sdata-|url\(/i.test(data.getData(COMPOSER_MIME))

/** Who gets "μ" must not read "m": the signs of a font become letters of their own. */
function keepSigns(editor: Editor) {
  writeOutTypedSymbols(editor.getBody(), (text, signs) => {
    const { startContainer, startOffset, endContainer, endOffset } = editor.selection.getRng()
    text.data = signs
    const range = editor.dom.createRng()
    range.setStart(startContainer, startOffset)
    range.setEnd(endContainer, endOffset)
    editor.selection.setRng(range)
  })
}

/** As readers will see them. While they are empty they stay where they are. */
function turnTables(editor: Editor) {
  const body = editor.getBody()
  if (getReadingDirection() > 0) return
  const direction = body.querySelector('table') ? getTableDirection(body) : 'rtl'
  if (direction) body.classList.toggle('tablesFromLeft', direction === 'ltr')
}

function listen(editor: Editor, { onChange, onSend, onClick, onPoint, onKeyDown, onData, onCopy }: FieldEvents) {
  /** The id of a tile, or nothing for text. Null while nothing of the field's own is dragged. */
  let dragged: string | null = null
  const isPlain = () => editor.queryCommandState('mceTogglePlainTextPaste')
  const take = (event: Event, data: DataTransfer | null) => {
    if (!data || (data.types.includes(COMPOSER_MIME) && !isPlain() && !needsCare(data))) return
    event.preventDefault()
    onData(data, isPlain())
  }
  editor.on('input compositionend ExecCommand', event => {
    if (!('isComposing' in event && event.isComposing)) keepSigns(editor)
  })
  editor.on('input change Undo Redo SetContent ExecCommand', () => {
    turnTables(editor)
    onChange()
  })
  markPauses(editor)
  teachDialogs(editor)
  // Keys on a phone's glass have no codes, by which HugeRTE would know that a word is complete.
  editor.on('input', ({ data }) => {
    if (Environment.isMobileOs && data === ' ') editor.dispatch('keyup', { keyCode: 32 } as KeyboardEvent)
  })
  editor.on('click', onClick)
  // From a finger on what nobody can write in, HugeRTE takes the click.
  editor.on('tap', ({ target }) => {
    const element = target as Element
    if (element.closest('[contenteditable=false]')) element.dispatchEvent(new MouseEvent('click', { bubbles: true }))
  })
  editor.on('mouseover', ({ target }) => onPoint(target as Element))
  editor.on('keydown', onKeyDown, true)
  editor.on('mouseup touchend', () => {
    const whole = widenOverTiles(editor.selection.getRng(), editor.getBody().querySelectorAll(TILES))
    if (whole) editor.selection.setRng(whole)
  })
  editor.on('dragstart', event => (dragged = (event.target as Element).closest?.(TILES)?.id ?? ''))
  editor.on('dragend', () => {
    const tile = dragged && editor.getDoc().getElementById(dragged)
    if (tile) editor.selection.select(tile) // wherever it is now
    dragged = null
  })
  editor.on('drop', event => dragged !== null || take(event, event.dataTransfer), true)
  editor.on('paste', event => take(event, event.clipboardData), true)
  // Behind HugeRTE's own work.
  editor.on('init', () => editor.on('copy cut', ({ clipboardData }) => clipboardData && onCopy(clipboardData)))
  // Who has refused the clipboard to the app still pastes by the browser's own menu.
  void orNothing(() => navigator.permissions.query({ name: 'clipboard-read' as PermissionName })).then(clipboard =>
    editor.on(
      'contextmenu',
      event => {
        if (clipboard?.state === 'denied') event.stopImmediatePropagation()
      },
      true,
    ),
  )
  editor.shortcuts.add('meta+13', translate('content.descriptions.shortcut_ctrl_enter_desc'), onSend)
  editor.addCommand(
    'mcePrint',
    attempt(() => printPage(getPage(editor))),
  )
  editor.addCommand('quorlPaste', () => {
    void readClipboard().then(data => data && onData(data, isPlain()))
  })
  // Written like this, ":12" and Enter would become a picture.
  editor.on('PreInit', () => {
    delete editor.ui.registry.getAll().popups.emoticons
    // HugeRTE would read each picture and keep it as a text, to send it somewhere.
    editor.editorUpload.addFilter(() => false)
  })
}

/** Builds the field and answers when it takes letters. */
export async function createField(setup: FieldSetup): Promise<WritingField | null> {
  const { holder, end, language, actions, events, chosen } = setup
  const [code] = await Promise.all([loadFieldLanguage(language), loadGlyphs()])
  if (end.aborted) return null
  const label = translate('content.labels.write_message')
  const menus = Object.entries(MENUS) as [KeyUnder<'content.labels.editor_menu'>, string][]
  const target = holder.appendChild(document.createElement('div'))
  const [editor] = await hugerte.init({
    ...FIELD_OPTIONS,
    target,
    // Only its own menu may paste in Firefox.
    ...(Environment.isFirefox && { contextmenu: false }),
    language: code,
    placeholder: label,
    color_map: listColours(),
    font_family_formats: FONTS.map(([name, stack]) => `${name ?? translate('buttons.default')}=${stack}`).join(';'),
    iframe_aria_text: label,
    emoticons_database_url: emojis,
    content_style: [fontStyles, roles, letterStyles, textStyles, tileStyles, tileIcons].join('\n'),
    menu: Object.fromEntries(
      menus.map(([name, items]) => [name, { title: translate(`content.labels.editor_menu_${name}`), items }]),
    ),
    setup: created => {
      addControls(created, actions, chosen)
      created.addShortcut('meta+k', '', actions.openLink)
      listen(created, events)
      // Outside the page it would never be ready, and go on listening to all presses.
      end.addEventListener('abort', () => created.initialized || created.remove())
    },
  })
  const body = editor.getBody()
  body.setAttribute('role', 'textbox')
  body.setAttribute('aria-multiline', 'true')
  body.setAttribute('aria-description', editor.translate('Rich Text Area. Press ALT-0 for help.'))
  editor.iframeElement!.title = label
  hearPresses(editor.getWin())
  return toField(editor)
}
