import type { ThemeColor } from './appearance'

enum PaletteType {
  Main = 'main',
  Danger = 'danger',
  Warning = 'warning',
  Success = 'success',
  Text = 'text',
}

/** The hue and saturation of each palette; the main one takes the colour that the user chose. */
const PALETTE_DEFINITIONS: Record<Exclude<PaletteType, PaletteType.Main>, ThemeColor> = {
  [PaletteType.Danger]: { hue: 360, saturation: 70 },
  [PaletteType.Warning]: { hue: 44, saturation: 80 },
  [PaletteType.Success]: { hue: 140, saturation: 70 },
  [PaletteType.Text]: { hue: 0, saturation: 0 },
}

export type Palette = Record<string, string>

const SHADES = 18
const LIGHT_END = [93, 96, 99]

const lightness = (shade: number) => (shade <= 15 ? shade * 6 : LIGHT_END[shade - 16])

/** Shades 1 (darkest) to 18. The plain ones are mirrored in dark mode, the "static-" ones never change. */
function buildPalette(type: PaletteType, dark: boolean, color: ThemeColor): Palette {
  const { hue, saturation } = type === PaletteType.Main ? color : PALETTE_DEFINITIONS[type]
  const entry = (shade: number) => `${hue},${saturation}%,${lightness(shade)}%`
  const palette: Palette = {}
  for (let shade = 1; shade <= SHADES; shade++) {
    palette[`static-${type}${shade}`] = entry(shade)
    palette[`${type}${shade}`] = entry(dark ? SHADES + 1 - shade : shade)
  }
  return palette
}

export function buildAllPalettes(dark: boolean, color: ThemeColor): Palette {
  return Object.assign({}, ...Object.values(PaletteType).map(type => buildPalette(type, dark, color)))
}

export function toCssVariables(palette: Palette): string {
  return Object.entries(palette)
    .map(([name, value]) => `--${name}:${value};`)
    .join('')
}
