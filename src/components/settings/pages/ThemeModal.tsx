/*
 * Edits the custom colour and dark mode on the live look, through the setters it is given. Slider
 * and number field both go through `setHue`, and the new value comes back as a prop. Confirming
 * therefore only closes, while cancelling has to undo.
 */
import { observer } from 'mobx-react-lite'
import { useState } from 'react'
import {
  ColorTheme,
  type ColorThemeSetting,
  CUSTOM_THEME_MAX_HUE,
  CUSTOM_THEME_SATURATION,
} from 'src/core/theme/appearance'
import { ConfirmModal } from '../../UI/ConfirmModal/ConfirmModal'
import { CustomSlider } from '../../UI/CustomSlider/CustomSlider'
import { Input } from '../../UI/Input/Input'
import { Toggle } from '../../UI/Switcher/Toggle'
import { useTranslation } from '../../UI/use-translation'
import styles from './pages.module.css'

type Props = {
  colorTheme: ColorThemeSetting
  darkTheme: boolean
  onColorThemeChange: (theme: ColorThemeSetting) => void
  onDarkThemeChange: (on: boolean) => void
  /**
   * Called on confirming and, after the look is restored, on cancelling; the caller has to unmount
   * the modal.
   */
  onClose: () => void
}

/** The app shows each colour at once; cancelling brings back the look from before. */
export const ThemeModal = observer(function ThemeModal(props: Props) {
  const { colorTheme, darkTheme, onColorThemeChange, onDarkThemeChange, onClose } = props
  const t = useTranslation()
  // `useState` takes its argument only on the first render, so this stays the look at opening
  // while the props follow each change.
  const [before] = useState({ colorTheme, darkTheme })
  // Kept as typed; only the handle's position is brought into range: -30 is shown at 330, 400 at
  // 40. The maximum is exempt, so that the handle can rest at the end of the slider.
  const { hue } = colorTheme.color
  // Any number may be typed; it goes round the circle, and so does the handle.
  const position = hue === CUSTOM_THEME_MAX_HUE ? hue : ((hue % 360) + 360) % 360
  // Any change makes the theme custom, even if a preset was chosen before. The saturation is
  // fixed. Empty or unreadable text in the number field arrives as 0.
  const setHue = (value: number) =>
    onColorThemeChange({ theme: ColorTheme.Custom, color: { hue: value, saturation: CUSTOM_THEME_SATURATION } })
  const cancel = () => {
    onColorThemeChange(before.colorTheme)
    onDarkThemeChange(before.darkTheme)
    onClose()
  }
  return (
    <ConfirmModal
      transparentOverlay
      title={t('content.descriptions.custom_palette')}
      onCancel={cancel}
      onConfirm={onClose}
    >
      <CustomSlider
        label={t('forms.labels.color')}
        max={CUSTOM_THEME_MAX_HUE}
        value={position}
        handle={<span className={styles.handle} style={{ background: `hsl(${hue}, 39%, 48%)` }} />}
        onChange={setHue}
      />
      <Input
        name="colorHue"
        type="number"
        label={t('forms.labels.color')}
        value={String(hue)}
        className={styles.hue}
        onChange={text => setHue(Number(text) || 0)}
      />
      <Toggle
        name="paletteDarkMode"
        label={t('content.labels.dark_mode')}
        labelFirst
        value={darkTheme}
        onChange={onDarkThemeChange}
      />
    </ConfirmModal>
  )
})
