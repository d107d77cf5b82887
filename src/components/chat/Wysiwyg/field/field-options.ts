import type { RawEditorOptions } from 'hugerte'
import { FOREIGN_MARKS } from 'src/stores/editor/link-addresses'

const TOOLBAR = [
  ...[
    'emoticons',
    'insertImage',
    'insertVideo',
    'insertAudio',
    'insertFile',
    'linkButton',
    'undo',
    'redo',
    'bold',
    'italic',
    'underline',
    'otherTextFormatting',
  ],
  ...['font-family', 'font-size', 'blocks', 'forecolor', 'backcolor', 'insertTemplate', 'alignment', 'lineheight'],
  ...['bullist', 'numlist', 'indent', 'outdent', 'table', 'miscButton', 'selectall', 'pdfExportButton', 'print'],
  ...['saveEditTemplate', 'deleteContent'],
]

/** The component's own menu of tables comes last. */
export const MENUS = {
  edit: 'cut copy menuPaste pastetext selectall searchreplace nonbreaking menuNonEditable',
  view: 'preview visualaid visualblocks visualchars',
  insert:
    'menuInsertImage menuMediaInsert menuAudioInsert menuFileInsert menuLinkInsert inserttable | anchor hr pagebreak charmap',
  format: 'bold italic underline strikethrough superscript subscript codeformat | blocks fontfamily align lineheight',
  misc: 'menuSaveEditTemplate wordcount menuRtl menuLtr print help',
} as const

/** What has an address or a script in it has no place in a message; tiles keep what they carry. */
const ELEMENTS = [
  'i[class|style]',
  'span[id|class|style|title|dir|lang|draggable|contenteditable|data-*]',
  'img[class|style|src|alt|title|width|height|loading|draggable|data-*]',
  'button[type|class|draggable|aria-label|tabindex]',
]

const ADDRESS = `[^\\s${FOREIGN_MARKS}]*[^\\s)\\]${FOREIGN_MARKS}]`

/** The same for every language and person. */
export const FIELD_OPTIONS: RawEditorOptions = {
  menubar: `${Object.keys(MENUS).join(' ')} table`,
  toolbar: TOOLBAR.join(' '),
  toolbar_mode: 'scrolling',
  plugins: [
    ...['advlist', 'anchor', 'autolink', 'autoresize', 'charmap', 'directionality', 'emoticons', 'help', 'lists'],
    ...['nonbreaking', 'pagebreak', 'searchreplace', 'table', 'visualblocks', 'visualchars', 'wordcount'],
  ],
  skin: false,
  body_class: 'letter',
  content_css: false,
  color_default_foreground: 'hsl(0, 100%, 50%)',
  color_default_background: 'hsl(45, 100%, 64%)',
  block_formats: 'P=p; H1=h1; H2=h2; H3=h3; H4=h4; H5=h5; H6=h6; Pre=pre',
  font_size_input_default_unit: 'pt',
  line_height_formats: '1 1.25 1.5 2',
  table_default_attributes: { cellPadding: 5 },
  help_tabs: ['shortcuts', 'keyboardnav'],
  contextmenu: 'table defaultContextMenu',
  height: 108, // before it has measured its text
  min_height: 108,
  autoresize_bottom_margin: 32,
  link_default_target: '_blank',
  // What becomes a link by itself while it is written: web pages and mail addresses, nothing that starts a program.
  // A bracket at its end was opened before it.
  autolink_pattern: new RegExp(
    `^(?:https?://${ADDRESS}|www\\.${ADDRESS}|[-+.\\w]+@[a-z\\d-]+(?:\\.[a-z\\d-]+)+)$`,
    'i',
  ),
  extended_valid_elements: ELEMENTS.join(),
  noneditable_class: 'not-editable',
  resize: false,
  object_resizing: false,
  promotion: false,
  elementpath: false,
  statusbar: false,
  branding: false,
  browser_spellcheck: true,
  custom_undo_redo_levels: 100,
  // What somebody writes stays as it is written: "2*3*4 mg" is no wish for italics, an address no path of this site.
  text_patterns: false,
  convert_urls: false,
  entity_encoding: 'raw',
}
