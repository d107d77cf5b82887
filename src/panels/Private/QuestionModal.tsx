/*
 * Turns a question, described as plain data, into a dialog with translated texts and optional
 * content of its own.
 */
import { observer } from 'mobx-react-lite'
import type { ComponentType } from 'react'
import { attempt } from 'src/components/attempt'
import { ConfirmModal } from 'src/components/UI/ConfirmModal/ConfirmModal'
import { useTranslation } from 'src/components/UI/use-translation'
import type { TextKey } from 'src/core/i18n'

/** Texts are translation keys. Without an answer it is a notice that goes by itself. */
export type Question = {
  title?: TextKey
  description?: TextKey
  /** What both texts leave open. */
  options?: Record<string, unknown>
  onCancel?: () => unknown
  /**
   * Either answer may be missing. The dialog then gets undefined instead of a wrapped handler.
   */
  onConfirm?: () => unknown
  /**
   * Drawn without props, so it has to get its data elsewhere, such as from a store.
   */
  Content?: ComponentType
}

export const QuestionModal = observer(function QuestionModal({ question }: { question: Question }) {
  const t = useTranslation()
  const { title, description, options, onCancel, onConfirm, Content } = question
  return (
    <ConfirmModal
      title={title && t(title, options)}
      description={description && t(description, options)}
      onCancel={onCancel && attempt(onCancel)}
      onConfirm={onConfirm && attempt(onConfirm)}
    >
      {Content && <Content />}
    </ConfirmModal>
  )
})
