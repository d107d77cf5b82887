import { actionBound, computed, observable, observableRef } from 'mobx'
import { type ColorThemeSetting, ColorTheme, THEME_COLORS, type ThemeColor } from './appearance'
import { type Palette, buildAllPalettes } from './palettes'

/** The colours in force. Each page has one; whoever knows the user's choice sets it. */
export class ThemeStore {
  @observableRef accessor oColorTheme: ColorThemeSetting = {
    theme: ColorTheme.Theme1,
    color: THEME_COLORS[ColorTheme.Theme1],
  }
  @observable accessor oDarkTheme = false

  @computed get cPalettes(): Palette {
    return buildAllPalettes(this.oDarkTheme, this.oColorTheme.color)
  }

  @actionBound setColorTheme(value: ColorThemeSetting) {
    this.oColorTheme = value
  }

  @actionBound setDarkTheme(value: boolean) {
    this.oDarkTheme = value
  }

  /** A preset brings its own colour; "Custom" keeps the current one. */
  @actionBound assignTheme(theme: ColorTheme) {
    const color = theme === ColorTheme.Custom ? this.oColorTheme.color : THEME_COLORS[theme]
    this.setColorTheme({ theme, color })
  }

  @actionBound assignCustomColor(color: ThemeColor) {
    this.setColorTheme({ theme: ColorTheme.Custom, color })
  }

  @actionBound toggleDarkTheme() {
    this.setDarkTheme(!this.oDarkTheme)
  }
}
