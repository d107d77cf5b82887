/*
 * Lets the user pick dark mode, a colour and a text size. `useAppearance` supplies the current
 * values and their setters, and each control hands its change straight to a setter, so there is
 * nothing to save. The page's own state is only whether `ThemeModal` is open; the modal gets the
 * same values and setters and so previews on the live look.
 */
import { observer } from 'mobx-react-lite'
import { useState } from 'react'
import { ColorTheme, PRESET_THEMES, TEXT_SIZE_OPTIONS, TEXT_SIZES, THEME_COLORS } from 'src/core/theme/appearance'
import { CustomSlider } from '../../UI/CustomSlider/CustomSlider'
import { SquareButton } from '../../UI/SquareButton/SquareButton'
import { Toggle } from '../../UI/Switcher/Toggle'
import { useTranslation } from '../../UI/use-translation'
import styles from './pages.module.css'
import { ThemeModal } from './ThemeModal'
import { Title } from './Title'
import { useAppearance } from './use-appearance'

/**
 * The slider works with positions, not sizes: `indexOf` turns the current size into a position,
 * and `onAfterChange` reads the size back from the same array.
 */
const SIZES = TEXT_SIZE_OPTIONS.map(({ value }) => value)
/**
 * Keyed by position in `TEXT_SIZE_OPTIONS`, which has to match the order of `SIZES`. Each label is
 * drawn in the size it stands for.
 */
const SIZE_MARKS = Object.fromEntries(
  TEXT_SIZE_OPTIONS.map(({ label, value }, index) => [
    index,
    <span key={value} style={{ fontSize: TEXT_SIZES[value].size }}>
      {label}
    </span>,
  ]),
)

export const AppearanceSettings = observer(function AppearanceSettings() {
  const t = useTranslation()
  const { darkTheme, colorTheme, textSize, setDarkTheme, setColorTheme, setTextSize } = useAppearance()
  // The modal is mounted only while this is true. That matters, since it remembers the look to
  // return to when it mounts; kept mounted, it would go back to an older one.
  const [choosesColor, setChoosesColor] = useState(false)
  const isCustom = colorTheme.theme === ColorTheme.Custom
  return (
    <>
      <Title first>{t('headers.content.color_scheme')}</Title>
      <Toggle
        name="darkMode"
        label={t('content.labels.dark_mode')}
        labelFirst
        value={darkTheme}
        onChange={setDarkTheme}
      />
      <div className={styles.swatches}>
        {PRESET_THEMES.map((theme, index) => (
          <SquareButton
            key={theme}
            label={`${t('content.labels.theme')} ${index + 1}`}
            color={THEME_COLORS[theme]}
            selected={colorTheme.theme === theme}
            onClick={() => setColorTheme({ theme, color: THEME_COLORS[theme] })}
          />
        ))}
        <SquareButton
          label={t('content.descriptions.custom_palette')}
          color={isCustom ? colorTheme.color : undefined}
          selected={isCustom}
          icon={isCustom ? 'edit' : 'plus'}
          onClick={() => setChoosesColor(true)}
        />
      </div>
      {choosesColor && (
        <ThemeModal
          colorTheme={colorTheme}
          darkTheme={darkTheme}
          onColorThemeChange={setColorTheme}
          onDarkThemeChange={setDarkTheme}
          onClose={() => setChoosesColor(false)}
        />
      )}
      <Title>{t('headers.content.text_size')}</Title>
      <CustomSlider
        label={t('headers.content.text_size')}
        max={SIZES.length - 1}
        marks={SIZE_MARKS}
        value={SIZES.indexOf(textSize)}
        onAfterChange={index => setTextSize(SIZES[index])}
      />
    </>
  )
})
