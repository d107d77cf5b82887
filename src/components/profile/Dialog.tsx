/*
 * Draws a modal box around a question and its fields, and the message that tells why a request was
 * refused. One generated id ties the heading to the modal, so the text of the heading names the
 * dialog. The same onClose goes to the modal and to the Escape hook, so both ways out end in the
 * caller's handler.
 */
import { observer } from 'mobx-react-lite'
import { type ReactNode, useId, useRef } from 'react'
import type { ErrorEntry } from 'src/core/failures/error-queues'
import { useEscape } from '../UI/ConfirmControls/use-escape'
import { ErrorMessage } from '../UI/ErrorMessage/ErrorMessage'
import { Modal } from '../UI/Modal/Modal'
import { useTranslation } from '../UI/use-translation'
import styles from './Dialog.module.css'

type Props = {
  title: string
  text?: ReactNode
  onClose: () => void
  children: ReactNode
}

/** A question with fields to fill. */
// oxlint-disable-next-line mobx/missing-observer -- reads no store
export function Dialog({ title, text, onClose, children }: Props) {
  const id = useId()
  const heading = useRef<HTMLHeadingElement>(null)
  useEscape(heading, onClose)
  return (
    <Modal transparentOverlay labelledBy={id} boxClassName={styles.dialog} onClose={onClose}>
      <h2 ref={heading} id={id} className={styles.title}>
        {title}
      </h2>
      {text && <div className={styles.text}>{text}</div>}
      {children}
    </Modal>
  )
}

/** Why the server has not done what the dialog asked for. */
export const Refusal = observer(function Refusal({ entry }: { entry: ErrorEntry | null }) {
  // A null entry draws nothing, so callers can place this among their fields without a check of
  // their own.
  const t = useTranslation()
  return entry && <ErrorMessage message={t.text(entry.message, entry.options)} />
})
