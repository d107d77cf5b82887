/*
 * A radio button shown as a tile with an icon, a picture or both above its text. The native input
 * inside the `label` element takes the clicks and keys.
 */
import { memo, type ReactNode } from 'react'
import { classNames } from '../class-names'
import { Icon, type IconName } from '../Icon/Icon'
import styles from './RadioButtonIcon.module.css'
import { RadioInput, type RadioProps } from './RadioInput'

export type RadioFace = {
  icon?: IconName
  /**
   * A function, so that the picture can look different once chosen; it gets false when `selected`
   * is left out.
   */
  img?: (state: { selected: boolean }) => ReactNode
  iconClass?: string
}

type Props = RadioProps & RadioFace & { label?: ReactNode }

export const RadioButtonIcon = memo(function RadioButtonIcon(props: Props) {
  const { label, icon, img, iconClass, ...radio } = props
  const { selected = false } = radio
  return (
    <label className={classNames(styles.face, selected && styles.on, iconClass)}>
      <RadioInput {...radio} />
      {icon && <Icon name={icon} size={32} />}
      {img?.({ selected })}
      <span>{label}</span>
    </label>
  )
})
