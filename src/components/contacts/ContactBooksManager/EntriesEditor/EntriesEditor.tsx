/*
 * Edits a name, and an icon beside it where there are icons to choose from. The draft of both
 * lives in local state that starts from the initial props, so later changes of these don't reach
 * an editor that is already mounted. Submitting the form hands the draft to onConfirm; closing the
 * editor afterwards is up to the parent.
 */
import { type KeyboardEvent, useState } from 'react'
import { getContactBookIconClass } from '../../ContactBookIcon/ContactBookIcon'
import { classNames } from '../../../UI/class-names'
import { FontIconSelect } from '../../../UI/FontIconSelect/FontIconSelect'
import { Form } from '../../../UI/Form/Form'
import { IconButton } from '../../../UI/IconButton/IconButton'
import { Input } from '../../../UI/Input/Input'
import { useTranslation } from '../../../UI/use-translation'
import { INITIAL_BOOK_NAME } from '../book-name'
import styles from './EntriesEditor.module.css'

const MAX_LENGTH = 200

type Props = {
  /** The name of its input. */
  editorName: string
  label: string
  initialName?: string
  initialIcon?: number
  /** How many icons there are to choose from; without it none. */
  count?: number
  minLength?: number
  onConfirm: (name: string, icon?: number) => void
  onCancel?: () => void
  className?: string
}

/** Takes the place of a name while it is being changed. */
// oxlint-disable-next-line mobx/missing-observer -- reads no store
export function EntriesEditor(props: Props) {
  const { initialName = '', count, minLength = 1, onConfirm, onCancel } = props
  const t = useTranslation()
  // A book that nobody has named carries a translation key as its name. The field starts empty
  // then, so that the key can't be seen or saved.
  const [name, setName] = useState(initialName === INITIAL_BOOK_NAME ? '' : initialName)
  // The picker needs both a count and a truthy icon. With 0 or undefined it never appears, and as
  // nothing else sets the icon, onConfirm gets the initial one back.
  const [icon, setIcon] = useState(props.initialIcon)
  // Three spaces count as 0 and fail the default minimum of 1, yet onConfirm receives the name
  // untrimmed.
  const isTooShort = name.trim().length < minLength
  const handleKeyDown = (event: KeyboardEvent) => {
    // Without onCancel, Escape travels on to whatever surrounds the editor.
    if (event.key !== 'Escape' || !onCancel) return
    event.stopPropagation() // the page around it stays open
    onCancel()
  }
  return (
    <Form
      className={classNames(styles.editor, props.className)}
      onKeyDown={handleKeyDown}
      onSubmit={() => !isTooShort && onConfirm(name, icon)}
    >
      {Boolean(count && icon) && (
        <FontIconSelect count={count!} value={icon} getIconClass={getContactBookIconClass} onChange={setIcon} />
      )}
      <Input
        name={props.editorName}
        label={props.label}
        className={styles.name}
        autoSelect
        maxLength={MAX_LENGTH}
        value={name}
        onChange={setName}
      />
      {onCancel && <IconButton icon="times" label={t('buttons.cancel')} onClick={onCancel} />}
      <IconButton icon="swift" label={t('buttons.ok')} type="submit" disabled={isTooShort} />
    </Form>
  )
}
