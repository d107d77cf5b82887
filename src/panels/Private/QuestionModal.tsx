import { observer } from 'mobx-react-lite'
import type { ComponentType } from 'react'
import { ConfirmModal } from 'src/components/UI/ConfirmModal/ConfirmModal'
import { useTranslation } from 'src/components/UI/use-translation'

/** Texts are translation keys. Without an answer it is a notice that goes by itself. */
export type Question = {
  title?: string
  description?: string
  onCancel?: () => unknown
  onConfirm?: () => unknown
  Content?: ComponentType
}

/** The features report what goes wrong themselves. */
const answer = (action?: () => unknown) =>
  action &&
  (() => {
    const run = async () => action()
    run().catch(error => console.error('Answer of a dialog:', error))
  })

export const QuestionModal = observer(function QuestionModal({ question }: { question: Question }) {
  const t = useTranslation()
  const { title, description, onCancel, onConfirm, Content } = question
  return (
    <ConfirmModal
      title={title && t(title)}
      description={description && t(description)}
      onCancel={answer(onCancel)}
      onConfirm={answer(onConfirm)}
    >
      {Content && <Content />}
    </ConfirmModal>
  )
})
