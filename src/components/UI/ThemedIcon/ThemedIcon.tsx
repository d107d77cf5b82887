/*
 * Draws an icon in a holder whose style class follows from the theme.
 */
import { memo } from 'react'
import { classNames } from '../class-names'
import { Icon, type IconName } from '../Icon/Icon'
import styles from './ThemedIcon.module.css'

export enum IconTheme {
  Danger = 0,
  Warning = 1,
  Success = 2,
}

/**
 * Indexed by the numbers of `IconTheme`, so both must keep the same order: `Warning` is 1 and
 * takes `styles.warning`.
 */
const TONES = [styles.danger, styles.warning, styles.success]

type Props = { icon: IconName; theme: IconTheme; active?: boolean; className?: string }

/** A glyph in the tone of what it says. */
export const ThemedIcon = memo(function ThemedIcon({ icon, theme, active, className }: Props) {
  return (
    <span className={classNames(styles.holder, TONES[theme], active && styles.active, className)}>
      <Icon name={icon} size={32} />
    </span>
  )
})
