/*
 * Fills the page with the logo, an optional icon and title, a text and whatever children the
 * caller adds. It sets the theme itself, from fixed values, so a caller needs to pass nothing but
 * words.
 */
import { type ReactNode, useLayoutEffect } from 'react'
import { ColorTheme, THEME_COLORS } from 'src/core/theme/appearance'
import { buildAllPalettes } from 'src/core/theme/palettes'
import { Icon, type IconName } from '../UI/Icon/Icon'
import { Logo } from '../UI/Logo/Logo'
import { applyTheme } from '../UI/theme'
import styles from './StartMessage.module.css'

type Props = { icon?: IconName; title?: string; text: string; children?: ReactNode }

/** A page that takes the app's place. It wears what the app wears at the start. */
export function StartMessage({ icon, title, text, children }: Props) {
  // A layout effect runs before the browser paints, so the colours are in place when the page is
  // first seen. With no dependencies, it runs at mount and not again when the texts change.
  useLayoutEffect(() => {
    applyTheme(buildAllPalettes(false, THEME_COLORS[ColorTheme.Theme1]), false)
  }, [])
  return (
    <main className={styles.page}>
      <Logo className={styles.logo} />
      {icon && <Icon name={icon} size={40} className={styles.icon} />}
      {title && (
        <h1 dir="auto" className={styles.title}>
          {title}
        </h1>
      )}
      <p dir="auto" className={styles.text}>
        {text}
      </p>
      {children}
    </main>
  )
}
