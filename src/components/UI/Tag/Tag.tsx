/*
 * Shows a label as a tag with a button that removes it, alone or in a list. Neither component
 * holds the tags, so a tag goes only when the parent reacts to `onRemove`.
 */
import { labelled } from 'src/core/language/i18n'
import { IconButton } from '../IconButton/IconButton'
import text from '../theme/text.module.css'
import { useTranslation } from '../use-translation'
import { classNames } from '../class-names'
import styles from './Tag.module.css'

/**
 * The button depends on `disabled` alone: without `onRemove` it still shows, but does nothing.
 */
type TagProps = { text?: string; disabled?: boolean; onRemove?: () => void }

export function Tag({ text: label, disabled, onRemove }: TagProps) {
  const t = useTranslation()
  return (
    <span className={classNames(styles.tag, disabled && styles.disabled)}>
      <span className={text.cut}>{label}</span>
      {!disabled && (
        <IconButton
          icon="times"
          iconSize={16}
          faint
          label={labelled(t('buttons.delete'), label)}
          className={styles.remove}
          onClick={onRemove}
        />
      )}
    </span>
  )
}

type ListProps = { tags: readonly { label: string; onRemove?: () => void }[] }

/**
 * Labels are the keys, so they must differ. A tag without `onRemove` is passed on as disabled,
 * which hides its button.
 */
export function TagsList({ tags }: ListProps) {
  if (!tags.length) return null
  return (
    <div className={styles.list}>
      {tags.map(({ label, onRemove }) => (
        <Tag key={label} text={label} disabled={!onRemove} onRemove={onRemove} />
      ))}
    </div>
  )
}
