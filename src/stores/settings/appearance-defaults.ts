import { ColorTheme, type ColorThemeSetting, TextSize, THEME_COLORS } from 'src/core/theme/appearance'
import { Language } from 'src/core/language/languages'

/** How the interface looks before anybody has chosen, signed in or not. */
export const APPEARANCE_DEFAULTS = {
  interfaceLanguage: Language.En,
  colorTheme: { theme: ColorTheme.Theme1, color: THEME_COLORS[ColorTheme.Theme1] } as ColorThemeSetting,
  darkTheme: false,
  interfaceTextSize: TextSize.Original,
}
