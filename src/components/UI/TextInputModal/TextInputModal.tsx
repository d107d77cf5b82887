/*
 * Keeps the typed text to itself until it is confirmed, then hands it over as it is, even when
 * empty. `defaultValue` counts only on mounting; a later change has no effect.
 */
import { useState } from 'react'
import { ConfirmModal } from '../ConfirmModal/ConfirmModal'
import { Input } from '../Input/Input'

type Props = { title?: string; defaultValue?: string; onConfirm: (text: string) => void; onCancel: () => void }

/** Asks for one line of text. */
export function TextInputModal({ title, defaultValue = '', onConfirm, onCancel }: Props) {
  const [text, setText] = useState(defaultValue)
  return (
    <ConfirmModal title={title} onCancel={onCancel} onConfirm={() => onConfirm(text)}>
      <Input name="textInputModal" autoFocus value={text} onChange={setText} />
    </ConfirmModal>
  )
}
