/*
 * Registers the app's buttons, menu items, icons and context menus with a HugeRTE editor. Plain
 * tables describe most of them, and addControls turns their rows into registry entries that either
 * call one of the given actions or execute an editor command. Split buttons remember their last
 * choice in a map owned by the caller, while the font menus read the current style from the
 * selection each time. Names registered here are what toolbars and menus refer to, so a renamed
 * row must be renamed there as well.
 */
import type { Editor } from 'hugerte'
import { iconMarkup } from 'src/components/UI/Icon/icon-markup'
import { type TextKey, translate } from 'src/core/language/i18n'
import { TILES } from 'src/stores/editor/tiles/tile-classes'
import { FONT_SIZES, FONTS, readFontSize } from './fonts'

/** What the field asks of the app. */
export type FieldActions = {
  takePhoto: () => void
  recordVideo: () => void
  recordAudio: () => void
  insertFile: () => void
  openLink: () => void
  createPdf: () => void
  clear: () => void
  deleteSelection: () => void
  preview: () => void
}

type Registry = Editor['ui']['registry']
/**
 * A null action makes the control appear disabled.
 */
type Row = readonly [name: string, icon: string, text: TextKey, action: keyof FieldActions | null]

/**
 * Names under which the app's own drawings are registered. The tables below use them beside icon
 * names that aren't registered here.
 */
const KIT_ICONS = [
  'recordImage',
  'recordVideo',
  'recordAudio',
  'generalFile',
  'misc',
  'pdf',
  'trashcan',
  'saveTemplate',
] as const

/** Templates have their places; what saves and inserts them doesn't exist yet. */
const BUTTONS: readonly Row[] = [
  ['insertImage', 'recordImage', 'buttons.take_photo', 'takePhoto'],
  ['insertVideo', 'recordVideo', 'buttons.record_media', 'recordVideo'],
  ['insertAudio', 'recordAudio', 'buttons.record_audio', 'recordAudio'],
  ['insertFile', 'generalFile', 'buttons.insert_file', 'insertFile'],
  ['linkButton', 'link', 'buttons.insert_link', 'openLink'],
  ['saveEditTemplate', 'saveTemplate', 'buttons.save_edit_template', null],
  ['insertTemplate', 'template', 'buttons.insert_template', null],
  ['deleteContent', 'trashcan', 'buttons.delete', 'clear'],
  ['pdfExportButton', 'pdf', 'buttons.create_pdf', 'createPdf'],
  ['deleteSelection', 'trashcan', 'buttons.delete', 'deleteSelection'],
]

/**
 * The context menu at the end of addControls refers to menuLink and menuDelete by name.
 */
const MENU_ITEMS: readonly Row[] = [
  ['menuInsertImage', 'recordImage', 'buttons.take_photo', 'takePhoto'],
  ['menuMediaInsert', 'recordVideo', 'buttons.record_media', 'recordVideo'],
  ['menuAudioInsert', 'recordAudio', 'buttons.record_audio', 'recordAudio'],
  ['menuFileInsert', 'generalFile', 'buttons.insert_file', 'insertFile'],
  ['menuLinkInsert', 'link', 'buttons.insert_link', 'openLink'],
  ['menuSaveEditTemplate', 'saveTemplate', 'buttons.save_edit_template', null],
  ['menuLink', 'link', 'buttons.link', 'openLink'],
  ['menuDelete', 'trashcan', 'buttons.delete', 'deleteSelection'],
  ['preview', 'preview', 'buttons.preview', 'preview'],
]

/**
 * These run an editor command instead of one of the app's actions. The context menu names menuCut,
 * menuCopy and menuPaste.
 */
const COMMAND_ITEMS: readonly (readonly [name: string, icon: string, text: TextKey, command: string])[] = [
  ['menuRtl', 'rtl', 'buttons.right_to_left', 'mceDirectionRTL'],
  ['menuLtr', 'ltr', 'buttons.left_to_right', 'mceDirectionLTR'],
  ['menuCopy', 'copy', 'buttons.copy', 'Copy'],
  ['menuCut', 'cut', 'buttons.cut', 'Cut'],
  ['menuPaste', 'paste', 'buttons.paste', 'quorlPaste'],
]

type Choice = readonly [value: string, icon: string, text: TextKey, command: string]
/**
 * `first` is the value that counts as chosen until somebody picks one. Without it the main half
 * shows the split's own icon and does nothing until then.
 */
type Split = { name: string; icon: string; text: TextKey; columns: number; first?: string; choices: readonly Choice[] }

const SPLIT_BUTTONS: readonly Split[] = [
  {
    name: 'alignment',
    icon: 'align-left',
    text: 'buttons.align_left',
    columns: 4,
    first: 'alignleft',
    choices: [
      ['alignleft', 'align-left', 'buttons.align_left', 'JustifyLeft'],
      ['aligncenter', 'align-center', 'buttons.align_center', 'JustifyCenter'],
      ['alignright', 'align-right', 'buttons.align_right', 'JustifyRight'],
      ['alignjustify', 'align-justify', 'buttons.justify', 'JustifyFull'],
    ],
  },
  {
    name: 'otherTextFormatting',
    icon: 'strike-through',
    text: 'buttons.strikethrough',
    columns: 4,
    first: 'strikethrough',
    choices: [
      ['strikethrough', 'strike-through', 'buttons.strikethrough', 'Strikethrough'],
      ['superscript', 'superscript', 'buttons.superscript', 'Superscript'],
      ['subscript', 'subscript', 'buttons.subscript', 'Subscript'],
      ['removeformatting', 'remove-formatting', 'buttons.clear_formatting', 'RemoveFormat'],
    ],
  },
  {
    name: 'miscButton',
    icon: 'misc',
    text: 'content.labels.editor_menu_misc',
    columns: 8,
    choices: [
      ['CharMap', 'insert-character', 'buttons.special_character', 'mceShowCharmap'],
      ['Preview', 'preview', 'buttons.preview', 'mcePreview'],
      ['ShowBlocks', 'visualblocks', 'buttons.show_blocks', 'mceVisualBlocks'],
      ['ShowInvisibleChars', 'visualchars', 'buttons.show_invisible_characters', 'mceVisualChars'],
      ['LeftToRight', 'ltr', 'buttons.left_to_right', 'mceDirectionLTR'],
      ['RightToLeft', 'rtl', 'buttons.right_to_left', 'mceDirectionRTL'],
      ['WordCount', 'character-count', 'buttons.word_count', 'mceWordCount'],
    ],
  },
]

/** Its main half repeats the last choice. */
function addSplitButton(editor: Editor, registry: Registry, split: Split, chosen: Map<string, string>) {
  const { name, icon, text, columns, choices } = split
  const getLabel = () => translate(getChoice()?.[2] ?? text)
  // Looks in the map at each call, so icon, label, mark and command agree. For miscButton nothing
  // is found at first; after ShowBlocks is picked, the main half runs mceVisualBlocks again. If
  // the caller passes the same map to another editor, the choice is kept.
  const getChoice = () => choices.find(([value]) => value === (chosen.get(name) ?? split.first))
  const run = () => {
    const command = getChoice()?.[3]
    if (command) editor.execCommand(command)
  }
  registry.addSplitButton(name, {
    icon: getChoice()?.[1] ?? icon,
    tooltip: getLabel(),
    columns,
    presets: 'listpreview',
    select: value => value === getChoice()?.[0],
    fetch: done =>
      done(
        choices.map(([value, glyph, label]) => ({ type: 'choiceitem', value, icon: glyph, text: translate(label) })),
      ),
    onAction: run,
    onItemAction: (button, value) => {
      // The choice must be stored first: the icon, the label and run() all read it through
      // getChoice.
      chosen.set(name, value)
      button.setIcon(getChoice()?.[1] ?? icon)
      button.setTooltip(getLabel())
      run()
    },
  })
}

/**
 * Takes the value from the nearest element, going up from the selection, whose inline style
 * mentions the property. Looks that come from a stylesheet aren't seen and give an empty string.
 */
const getStyle = (editor: Editor, name: 'font-family' | 'font-size') =>
  editor.selection.getNode().closest<HTMLElement>(`[style*="${name}"]`)?.style.getPropertyValue(name) ?? ''

/**
 * Browsers may put quotes around a font name, as in "Courier New". They are dropped so that the
 * stack can be compared with those in FONTS.
 */
const unquote = (stack: string) => stack.replaceAll('"', '')

/** Fonts of signs show their names in readable letters. */
const SIGNS = ['Webdings', 'Wingdings']

/** The menu draws its rows by itself; each font's name then takes the looks of the font. */
function showFonts() {
  // Rows are recognised by their visible text. The default entry has no name of its own to match,
  // so it keeps the menu's font, as do the fonts in SIGNS.
  for (const label of document.querySelectorAll<HTMLElement>('.tox-menu .tox-collection__item-label')) {
    const font = FONTS.find(([name]) => name === label.textContent)
    if (font && !SIGNS.includes(label.textContent)) label.style.fontFamily = font[1]
  }
}

function addFontButtons(editor: Editor, registry: Registry) {
  // Text without an inline font counts as the first entry, which is then the one marked in the
  // menu.
  const getFont = () => unquote(getStyle(editor, 'font-family')) || FONTS[0][1]
  registry.addMenuButton('font-family', {
    icon: 'font-family',
    tooltip: translate('buttons.fonts'),
    fetch: done => {
      done(
        FONTS.map(([name, stack]) => ({
          type: 'togglemenuitem',
          text: name ?? translate('buttons.default'),
          active: getFont() === stack,
          onAction: () => void editor.execCommand('FontName', false, stack),
        })),
      )
      // Leaves the menu time to draw the rows it has just been given; showFonts looks for them in
      // the document.
      setTimeout(showFonts)
    },
  })
  // Shows the label in the font at the cursor. An empty value removes the inline font, so the
  // label falls back to its usual one. The toolbar may not be there yet, hence the check.
  editor.on('NodeChange', () => {
    const label = editor.getContainer()?.querySelector<HTMLElement>('.fontFamilyLabel')
    if (label) label.style.fontFamily = getStyle(editor, 'font-family')
  })
  registry.addMenuButton('font-size', {
    text: '12',
    tooltip: translate('buttons.font_sizes'),
    fetch: done =>
      done(
        FONT_SIZES.map(size => ({
          type: 'togglemenuitem',
          text: String(size),
          active: readFontSize(getStyle(editor, 'font-size')) === String(size),
          // The size is given in points, with its unit, so 12 becomes "12pt".
          onAction: () => void editor.execCommand('FontSize', false, `${size}pt`),
        })),
      ),
    // The editor runs this when the button is set up and calls the returned function when it goes.
    // Without that, listeners of buttons long gone would pile up and write to them.
    onSetup: button => {
      const show = () => {
        const size = readFontSize(getStyle(editor, 'font-size'))
        button.setText(size)
        button.setTooltip(`${translate('buttons.font_sizes')} ${size}`)
      }
      // The next NodeChange may be a while off, and until then the button would show the fixed 12.
      show()
      editor.on('NodeChange', show)
      return () => editor.off('NodeChange', show)
    },
  })
}

/** What a selection stands in, or all paragraphs, lists and tables that it touches. Tiles keep what protects them. */
function findChosen({ selection, dom }: Editor, body: Element): Element[] {
  // getNode gives the body when the selection spans several blocks; then the touched, non-empty
  // children are taken. Otherwise it is the innermost common element, which may be a word in bold
  // and not its paragraph.
  const [node, range] = [selection.getNode(), selection.getRng()]
  const isTouched = (child: Element) => range.intersectsNode(child) && !dom.isEmpty(child)
  return (node === body ? [...body.children].filter(isTouched) : [node]).filter(element => !element.closest(TILES))
}

/** Nobody can change what is protected, until the same is chosen for it again. */
function toggleProtection(editor: Editor) {
  const { dom, selection, undoManager } = editor
  editor.focus() // the menu has it
  const body = editor.getBody()
  const chosen = findChosen(editor, body)
  // Of two paragraphs with one protected, this is false: both become protected, and a second call
  // frees both. With nothing chosen every() gives true, and nothing is changed.
  const isFixed = chosen.every(element => element.getAttribute('contenteditable') === 'false')
  // Makes the attributes and the added line a single step to undo.
  undoManager.transact(() => {
    // null removes the attribute.
    for (const element of chosen) dom.setAttrib(element, 'contenteditable', isFixed ? null : 'false')
    // Needed only when protection was just set and the last block can't be edited: the cursor
    // would have no place after it.
    if (isFixed || !body.lastElementChild?.matches('[contenteditable=false]')) return
    // Behind it somebody wants to go on.
    const line = dom.add(body, 'p', {}, '<br data-mce-bogus="1">')
    // The bogus line break keeps the empty paragraph open for the cursor and is left out when the
    // content is serialized.
    selection.setCursorLocation(line, 0)
  })
}

/** Registers everything that the toolbar and the menus name and the component doesn't bring itself. */
export function addControls(editor: Editor, actions: FieldActions, chosen: Map<string, string>) {
  const { registry } = editor.ui
  // Gives what buttons and menu items share. The label is then renamed, since a button takes it as
  // tooltip and a menu item as text.
  const describe = ([, icon, text, action]: Row) => ({
    icon,
    enabled: action !== null,
    // The check matches `enabled`: a row without an action has nothing to call.
    onAction: () => action && actions[action](),
    label: translate(text),
  })
  for (const name of KIT_ICONS) registry.addIcon(name, iconMarkup(name, 20))
  for (const row of BUTTONS) {
    const { label: tooltip, ...button } = describe(row)
    registry.addButton(row[0], { ...button, tooltip })
  }
  for (const row of MENU_ITEMS) {
    const { label: text, ...item } = describe(row)
    registry.addMenuItem(row[0], { ...item, text })
  }
  for (const [name, icon, text, command] of COMMAND_ITEMS) {
    registry.addMenuItem(name, { icon, text: translate(text), onAction: () => void editor.execCommand(command) })
  }
  // The Preview choice of miscButton executes this command, and so opens the app's preview, like
  // the menu item.
  editor.addCommand('mcePreview', actions.preview)
  for (const split of SPLIT_BUTTONS) addSplitButton(editor, registry, split, chosen)
  addFontButtons(editor, registry)
  registry.addMenuItem('menuNonEditable', {
    text: translate('buttons.noneditable'),
    onAction: () => toggleProtection(editor),
  })
  registry.addContextMenu('defaultContextMenu', {
    // Asked anew for the element that was clicked: in text it lists cut, copy, paste and link, and
    // on a tile also delete.
    update: element => `menuCut menuCopy menuPaste menuLink${element.closest(TILES) ? ' menuDelete' : ''}`,
  })
  registry.addContextToolbar('textSelectionContextToolbar', {
    position: 'selection',
    scope: 'node',
    // Shown only for a selection with some extent and outside of tiles, whose actions have a menu
    // of their own.
    predicate: node => !editor.selection.isCollapsed() && !(node as Element).closest(TILES),
    items:
      'bold italic underline forecolor backcolor | font-family font-size | bullist numlist | linkButton deleteSelection',
  })
}
