/*
 * Edits a device's name in a draft of its own and hands the trimmed result to `onConfirm`. Escape
 * and the cancel button both end in `onCancel`, which leaves the draft unused.
 */
import { type KeyboardEvent, useState } from 'react'
import { Form } from '../UI/Form/Form'
import { IconButton } from '../UI/IconButton/IconButton'
import { Input } from '../UI/Input/Input'
import { useTranslation } from '../UI/use-translation'
import styles from './devices.module.css'

const MIN_LENGTH = 2

type Props = { name: string; onConfirm: (name: string) => void; onCancel: () => void }

/** Takes the place of a device's name. */
// oxlint-disable-next-line mobx/missing-observer -- reads no store
export function DeviceNameEditor({ name, onConfirm, onCancel }: Props) {
  const t = useTranslation()
  // `name` is just the starting value; a later change of the prop doesn't reach a field that is
  // already open.
  const [value, setValue] = useState(name)
  // Counted without outer blanks: "a " has one character left and is refused, by the button and by
  // `onSubmit` alike.
  const isTooShort = value.trim().length < MIN_LENGTH
  const handleKeyDown = (event: KeyboardEvent) => {
    if (event.key !== 'Escape') return
    event.stopPropagation() // the page around it stays open
    onCancel()
  }
  return (
    <Form className={styles.editor} onKeyDown={handleKeyDown} onSubmit={() => !isTooShort && onConfirm(value.trim())}>
      <Input
        name="deviceNameEditor"
        label={t('buttons.rename')}
        autoSelect
        maxLength={200}
        value={value}
        onChange={setValue}
      />
      <IconButton icon="times" box={28} label={t('buttons.cancel')} onClick={onCancel} />
      <IconButton icon="swift" box={28} label={t('buttons.ok')} type="submit" disabled={isTooShort} />
    </Form>
  )
}
