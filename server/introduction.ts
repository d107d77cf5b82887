/*
 * Builds one HTML page that shows a newcomer the first steps, with its styles, fonts, icons and
 * script all inside it. The wanted language picks the text, placeholders in it become SVG icons,
 * and the style sheet is put together from palettes, fonts and rules read from disk on each call.
 * The policy is made once, when the module loads, from the same script text that the page carries,
 * so the two belong together.
 */
import { createHash } from 'node:crypto'
import { readFileSync } from 'node:fs'
import { fileURLToPath } from 'node:url'
import { THEME_COLORS } from 'src/core/theme/appearance'
import { buildAllPalettes, toCssVariables } from 'src/core/theme/palettes'

/** The app's own glyphs, on the buttons that are meant. */
const GLYPHS: Readonly<Record<string, string>> = { clip: 'paperclip', plane: 'send-2' }

/**
 * The tuple holds every language to exactly three steps; a missing or a fourth one doesn't
 * compile.
 */
type Steps = { title: string; steps: readonly [string, string, string] }

/** In the languages that the app asks for. `{clip}` and `{plane}` stand for the buttons. */
const TEXTS: Readonly<Record<string, Steps>> = {
  en: {
    title: 'First steps',
    steps: [
      'Open Quorl in a normal and in a private window. Log in as <b>anna</b> in one and as <b>ben</b> in the other, with the password that the first start has printed.',
      'As Anna, search for Ben and press his name. Write a line, attach a file with the paper clip {clip}, press the paper plane {plane}.',
      'The message appears in Ben’s window. It came there from window to window, not by way of the back end.',
    ],
  },
  de: {
    title: 'Erste Schritte',
    steps: [
      'Öffnen Sie Quorl in einem normalen und in einem privaten Fenster. Melden Sie sich in einem als <b>anna</b> und im anderen als <b>ben</b> an, mit dem Passwort, das der erste Start ausgegeben hat.',
      'Suchen Sie als Anna nach Ben und drücken Sie auf seinen Namen. Schreiben Sie eine Zeile, hängen Sie mit der Büroklammer {clip} eine Datei an, drücken Sie auf den Papierflieger {plane}.',
      'Die Nachricht erscheint in Bens Fenster. Sie kam von Fenster zu Fenster dorthin, nicht über den Server.',
    ],
  },
  es: {
    title: 'Primeros pasos',
    steps: [
      'Abra Quorl en una ventana normal y en una privada. Inicie sesión como <b>anna</b> en una y como <b>ben</b> en la otra, con la contraseña que mostró el primer inicio.',
      'Como Anna, busque a Ben y pulse su nombre. Escriba una línea, adjunte un archivo con el clip {clip} y pulse el avión de papel {plane}.',
      'El mensaje aparece en la ventana de Ben. Ha llegado de ventana a ventana, sin pasar por el servidor.',
    ],
  },
  fr: {
    title: 'Premiers pas',
    steps: [
      'Ouvrez Quorl dans une fenêtre normale et dans une fenêtre privée. Connectez-vous en tant que <b>anna</b> dans l’une et que <b>ben</b> dans l’autre, avec le mot de passe affiché au premier démarrage.',
      'En tant qu’Anna, cherchez Ben et appuyez sur son nom. Écrivez une ligne, joignez un fichier avec le trombone {clip}, appuyez sur l’avion en papier {plane}.',
      'Le message apparaît dans la fenêtre de Ben. Il y est arrivé de fenêtre à fenêtre, sans passer par le serveur.',
    ],
  },
  ru: {
    title: 'Первые шаги',
    steps: [
      'Откройте Quorl в обычном и в приватном окне. В одном войдите как <b>anna</b>, в другом как <b>ben</b>, с паролем, который был показан при первом запуске.',
      'Как Анна найдите Бена и нажмите на его имя. Напишите строку, прикрепите файл скрепкой {clip}, нажмите на бумажный самолётик {plane}.',
      'Сообщение появится в окне Бена. Оно пришло туда из окна в окно, минуя сервер.',
    ],
  },
}

/**
 * Paths count from the folder above this module's, not from the working directory, so it doesn't
 * matter where the process was started. A file that isn't there throws.
 */
const read = (path: string) => readFileSync(fileURLToPath(new URL(`../${path}`, import.meta.url)))

const FONT = 'ibm-plex-sans'
/**
 * The font travels inside the style sheet because the policy admits fonts from data addresses
 * only. One variable file serves all weights from 100 to 700. The range tells the browser which
 * characters to take from it: 'П' is U+041F and comes from the Cyrillic file, the apostrophe ’ is
 * U+2019 and comes from the Latin one.
 */
const getFont = (script: string, range: string) => {
  const file = read(`node_modules/@fontsource-variable/${FONT}/files/${FONT}-${script}-wght-normal.woff2`)
  const source = `url(data:font/woff2;base64,${file.toString('base64')})`
  return `@font-face { font-family: 'IBM Plex Sans Variable'; font-weight: 100 700; unicode-range: ${range}; src: ${source} }`
}

/** In the app's window it wears what the window wears: colours, darkness and text size. */
const WEAR = `try {
  const { documentElement: root, body } = parent.document
  const wear = () => {
    document.documentElement.style.cssText = root.style.cssText
    document.body.className = body.className
  }
  wear()
  if (parent !== self) new MutationObserver(wear).observe(root, { attributes: true })
} catch {}`

/**
 * The browser runs an inline script only if its hash is named here, and the hash covers every
 * character between the script tags. A single space added around the script in the page would stop
 * it. A change to the constant itself is followed by the hash.
 */
export const INTRODUCTION_POLICY = [
  "default-src 'none'; style-src 'unsafe-inline'; font-src data:",
  `script-src 'sha256-${createHash('sha256').update(WEAR).digest('base64')}'`,
].join('; ')

/**
 * The variables used here are not defined here, so these rules need the other parts of the style
 * sheet. The list's own numbers are off; the counter draws them in the accent colour instead.
 */
const STYLE = `
body { margin: 0; max-width: 640px; padding: var(--edge); font: var(--read); color: var(--ink); background: var(--surface) }
h1 { margin: 0 0 var(--s1); font: var(--title) }
b { font-weight: var(--medium) }
ol { margin: 0; padding: 0; list-style: none; counter-reset: step }
li { position: relative; padding: var(--s3) 0 var(--s3) var(--s8); counter-increment: step }
li + li { border-top: 1px solid var(--line) }
li::before { position: absolute; left: 0; font-weight: var(--medium); color: var(--accent); content: counter(step) }
span { white-space: nowrap }
svg { width: 20px; height: 20px; margin: 0 -2px; vertical-align: -4px; color: var(--accent); stroke-width: 1.5 }`

/** What a newcomer presses first: how to see in a minute what Quorl is for. */
export function getIntroduction(wanted: string): string {
  // The match is exact: 'de' gives German, while 'de-AT' is no key and gives English. The page's
  // lang attribute names the language that was found, not the one that was wanted.
  const language = wanted in TEXTS ? wanted : 'en'
  const { title, steps } = TEXTS[language]
  // The name in braces has to be a key of the glyph table: {clip} reads paperclip.svg. With a name
  // that is missing there, the path leads to no icon and reading it throws.
  const getGlyph = (name: string) => read(`node_modules/@tabler/icons/icons/outline/${GLYPHS[name]}.svg`).toString()
  const items = steps.map(step => {
    // The word before a placeholder goes into the span with its icon, and the span doesn't wrap,
    // so a line never breaks between them. 'paper clip {clip}, press' wraps 'clip' and the icon,
    // and leaves the comma outside. A placeholder needs a word and one space before it, or it
    // stays in the text as it is.
    const text = step.replace(/(\S+) \{(\w+)\}/g, (_, word, name) => `<span>${word} ${getGlyph(name)}</span>`)
    return `<li>${text}</li>`
  })
  // Order matters: where two rules weigh the same, the later one wins, so the page's own rules
  // come last.
  const styles = [
    `:root { ${toCssVariables(buildAllPalettes(false, THEME_COLORS.Theme1))} }`,
    getFont('latin', 'U+0000-024F, U+2000-206F'),
    getFont('cyrillic', 'U+0400-04FF'),
    read('src/components/UI/theme/roles.css'),
    STYLE,
  ]
  // The steps go in unescaped because they carry markup such as <b>, so the texts must be valid
  // HTML as they stand. The class on the body holds when the page is opened by itself, where the
  // script only copies the page's own look onto itself; inside a window of the same origin, the
  // script replaces it with the parent's.
  return `<!doctype html>
<html lang="${language}"><head><meta charset="utf-8"><meta name="viewport" content="width=device-width, initial-scale=1">
<title>${title}</title><style>${styles.join('\n')}</style></head>
<body class="lightTheme"><h1>${title}</h1><ol>${items.join('')}</ol><script>${WEAR}</script></body></html>`
}
