import text from '../theme/text.module.css'

export type RadioProps = {
  selected?: boolean
  value: string
  /** Of the group. */
  name?: string
  onChange?: (value: string) => void
  onBlur?: () => void
}

/** The native button; what people see stands beside it. */
export function RadioInput({ selected = false, value, name, onChange, onBlur }: RadioProps) {
  return (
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
  )
}
