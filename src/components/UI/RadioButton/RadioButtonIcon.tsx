import { memo, type ReactNode } from 'react'
import { classNames } from '../class-names'
import { Icon, type IconName } from '../Icon/Icon'
import text from '../theme/text.module.css'
import styles from './RadioButtonIcon.module.css'

export type RadioFace = {
  icon?: IconName
  img?: (state: { selected: boolean }) => ReactNode
  iconClass?: string
}

type Props = RadioFace & {
  selected?: boolean
  value: string
  /** Of the group. */
  name?: string
  label?: ReactNode
  onChange?: (value: string) => void
  onBlur?: () => void
}

export const RadioButtonIcon = memo(function RadioButtonIcon(props: Props) {
  const { selected = false, value, name, label, icon, img, iconClass, onChange, onBlur } = props
  return (
    <label className={classNames(styles.face, selected && styles.on, iconClass)}>
      <input
        type="radio"
        id={value}
        name={name}
        value={value}
        checked={selected}
        className={text.spoken}
        onChange={() => {
          onChange?.(value)
          onBlur?.()
        }}
      />
      {icon && <Icon name={icon} size={32} />}
      {img?.({ selected })}
      <span>{label}</span>
    </label>
  )
})
