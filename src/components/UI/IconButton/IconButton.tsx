import { classNames } from '../class-names'
import { Button, type ButtonProps } from '../Button/Button'
import type { IconName } from '../Icon/Icon'
import styles from './IconButton.module.css'

type Props = Omit<ButtonProps, 'children' | 'theme' | 'icon'> & {
  icon: IconName
  /** Width and height in pixels: 28 or 32 in rows of text, 34 in fields. */
  box?: 28 | 32 | 34
  /** Grey until the pointer is over it. */
  faint?: boolean
}

/** The small glyph button that stands in rows of text and in fields. */
export function IconButton({ box = 32, faint, className, ...button }: Props) {
  return (
    <Button
      iconSize={20}
      {...button}
      className={classNames(styles.small, styles[`box${box}`], faint && styles.faint, className)}
    />
  )
}
