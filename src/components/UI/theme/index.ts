import '@fontsource-variable/ibm-plex-sans/wght.css'
import type { Palette } from 'src/core/theme/palettes'
import './roles.css'
import './base.css'

const DARK_THEME_CLASS = 'darkTheme'
const LIGHT_THEME_CLASS = 'lightTheme'

/** Puts colours on a page. Variables are set one by one: a style text would need the page policy's leave. */
export function applyTheme(palettes: Palette, dark: boolean, page = document) {
  const { style } = page.documentElement
  for (const [name, value] of Object.entries(palettes)) style.setProperty(`--${name}`, value)
  style.colorScheme = dark ? 'dark' : 'light'
  page.body.classList.toggle(DARK_THEME_CLASS, dark)
  page.body.classList.toggle(LIGHT_THEME_CLASS, !dark)
}
