/**
 * Defines the colour themes and text sizes to choose from, with the values behind them. A preset
 * finds its colour in THEME_COLORS, while Custom has none there and relies on the colour stored in
 * the setting. getTextScale reads the root element's inline font size, so it follows what is
 * applied to the page, not what is stored.
 */
export enum ColorTheme {
  Theme1 = 'Theme1',
  Theme2 = 'Theme2',
  Theme3 = 'Theme3',
  Theme4 = 'Theme4',
  Custom = 'Custom',
}

export type ThemeColor = { hue: number; saturation: number }

/** What the settings store. */
export type ColorThemeSetting = { theme: ColorTheme; color: ThemeColor }

/**
 * Without Custom, so THEME_COLORS can't be indexed by a ColorTheme until Custom has been ruled
 * out.
 */
type PresetTheme = Exclude<ColorTheme, ColorTheme.Custom>

export const THEME_COLORS: Readonly<Record<PresetTheme, ThemeColor>> = {
  [ColorTheme.Theme1]: { hue: 140, saturation: 25 },
  [ColorTheme.Theme2]: { hue: 212, saturation: 39 },
  [ColorTheme.Theme3]: { hue: 184, saturation: 16 },
  [ColorTheme.Theme4]: { hue: 332, saturation: 39 },
}

/**
 * Unlike the record above, this list compiles with a preset missing, so a new one must be added by
 * hand.
 */
export const PRESET_THEMES: readonly PresetTheme[] = [
  ColorTheme.Theme1,
  ColorTheme.Theme2,
  ColorTheme.Theme3,
  ColorTheme.Theme4,
]

export const CUSTOM_THEME_SATURATION = 25
export const CUSTOM_THEME_MAX_HUE = 360

export enum TextSize {
  ExtraSmall = 'ExtraSmall',
  Small = 'Small',
  Original = 'Original',
  Large = 'Large',
  ExtraLarge = 'ExtraLarge',
}

/** The root font size in pixels, and the mark on the slider. */
export const TEXT_SIZES: Readonly<Record<TextSize, { size: number; label: string }>> = {
  [TextSize.ExtraSmall]: { size: 12, label: 'Aa' },
  [TextSize.Small]: { size: 14, label: '' },
  [TextSize.Original]: { size: 16, label: 'Aa' },
  [TextSize.Large]: { size: 18, label: '' },
  [TextSize.ExtraLarge]: { size: 20, label: 'Aa' },
}

/**
 * Follows the order in which TextSize is declared, so that order must stay from small to large.
 */
export const TEXT_SIZE_OPTIONS = Object.values(TextSize).map(value => ({ label: TEXT_SIZES[value].label, value }))

/** How much larger the text is than the one that the styles were drawn for. */
export const getTextScale = (): number =>
  (Number.parseFloat(document.documentElement.style.fontSize) || TEXT_SIZES.Original.size) / TEXT_SIZES.Original.size
