import type { RawEditorOptions } from 'hugerte'

/** Hue, saturation and lightness, eight to a row. */
const COLOURS = `
  0,0,0 0,0,26 0,0,40 0,0,60 0,0,72 0,0,85 0,0,94 0,0,100
  0,100,50 36,100,50 60,100,50 120,100,50 180,100,50 240,100,50 276,100,50 300,100,50
  0,66,78 36,89,78 45,100,78 120,34,78 180,25,80 237,61,78 276,34,78 300,36,78
  0,65,72 36,89,72 45,100,72 120,37,72 180,27,72 220,61,72 276,37,72 300,36,72
  0,67,60 36,89,69 45,100,64 120,38,63 180,26,57 221,61,65 276,37,63 300,37,62
  0,100,50 36,78,56 45,88,56 121,36,48 180,35,41 220,55,51 276,36,48 300,37,48
  0,100,40 36,94,36 45,100,35 120,61,28 180,66,25 220,86,31 276,61,28 300,62,28
  0,100,30 36,94,20 45,100,20 120,61,20 180,67,20 220,87,21 276,61,20 300,63,20
`
  .trim()
  .split(/\s+/)
  .map(colour => colour.split(','))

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
  format: 'bold italic underline strikethrough superscript subscript codeformat | blocks align lineheight',
  misc: 'menuSaveEditTemplate wordcount menuRtl menuLtr print help',
} as const

/** What has an address or a script in it has no place in a message; tiles keep what they carry. */
const ELEMENTS = [
  'i[class|style]',
  'span[id|class|style|title|dir|lang|draggable|contenteditable|data-*]',
  'img[class|style|src|alt|title|width|height|loading|draggable|data-*]',
  'button[type|class|draggable|aria-label|tabindex]',
]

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
  content_css: false,
  color_map: COLOURS.flatMap(([hue, saturation, lightness]) => [`hsl(${hue}, ${saturation}%, ${lightness}%)`, '']),
  color_default_foreground: 'hsl(0, 100%, 50%)',
  color_default_background: 'hsl(45, 100%, 64%)',
  block_formats: 'P=p; H1=h1; H2=h2; H3=h3; H4=h4; H5=h5; H6=h6; Pre=pre',
  font_size_input_default_unit: 'pt',
  line_height_formats: '1 1.25 1.5 2',
  table_default_attributes: { cellPadding: 5 },
  help_tabs: ['shortcuts', 'keyboardnav'],
  contextmenu: 'table defaultContextMenu',
  min_height: 108,
  autoresize_bottom_margin: 32,
  link_default_target: '_blank',
  // What becomes a link by itself while it is written: web pages and mail addresses, nothing that starts a program.
  autolink_pattern: /^(?:https?:\/\/\S+|www\.\S+|[-+.\w]+@[a-z\d-]+(?:\.[a-z\d-]+)+)$/i,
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
