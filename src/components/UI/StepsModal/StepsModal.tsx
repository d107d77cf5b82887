import { type ReactNode, useState } from 'react'
import { ConfirmModal } from '../ConfirmModal/ConfirmModal'
import { useSettled } from '../use-settled'
import styles from './StepsModal.module.css'

export type Step = { key: string; title: string; content: ReactNode }

type Props = {
  steps: readonly Step[]
  /** Nobody can go on yet: the content isn't there, or the last answer is on its way. */
  disabled?: boolean
  /** Calls `next` to go on; a step that drops out of the list makes room for the following one by itself. */
  onConfirm: (next: () => void, index: number) => void
  onCancel: () => void
}

/** Walks through a list of steps. Only its buttons answer: a press beside it or a key is too easily made. */
export function StepsModal({ steps, disabled, onConfirm, onCancel }: Props) {
  const [index, setIndex] = useState(0)
  const step = steps.at(index)
  const key = step?.key
  const readable = disabled ? undefined : key
  const isSettled = useSettled(readable, readable)
  if (!step) return null
  return (
    <ConfirmModal
      key={key}
      disabled={disabled || !isSettled}
      title={step.title}
      submitKeys={false}
      nonClickableOverlay
      onCancel={onCancel}
      onConfirm={() => onConfirm(() => setIndex(index + 1), index)}
    >
      {step.content}
      {steps.length > 1 && (
        <p className={styles.progress}>
          ({index + 1} / {steps.length})
        </p>
      )}
    </ConfirmModal>
  )
}
