/*
 * Asks for a score and a comment after a call and hands them to the calls manager. Confirming
 * resolves the feedback with both values, cancelling resolves it with none. Score and comment are
 * local until then, while the checkbox writes to the settings at once, so cancelling doesn't take
 * it back.
 */
import { observer } from 'mobx-react-lite'
import { useState } from 'react'
import { attempt } from 'src/components/attempt'
import { useRoot } from 'src/components/contexts'
import { Checkbox } from 'src/components/UI/Checkbox/Checkbox'
import { ConfirmModal } from 'src/components/UI/ConfirmModal/ConfirmModal'
import type { IconName } from 'src/components/UI/Icon/Icon'
import { RadioButtonIconGroup } from 'src/components/UI/RadioButton/RadioButtonGroup'
import { TextArea } from 'src/components/UI/TextArea/TextArea'
import { useTranslation } from 'src/components/UI/use-translation'
import { FeedbackScore } from 'src/core/records/call-enums'
import type { CallsManager } from 'src/stores/calls/calls-manager'
import styles from './CallFeedbackModal.module.css'

const MAX_COMMENT = 512

/**
 * Label key and class name are both built from the score's value, so a changed enum value needs a
 * translation and a class in the CSS module to match.
 */
const SCORES: { id: string; value: FeedbackScore; label: string; icon: IconName; iconClass: string }[] = [
  { score: FeedbackScore.Awful, icon: 'error' as const },
  { score: FeedbackScore.Neutral, icon: 'warning' as const },
  { score: FeedbackScore.Excellent, icon: 'emoticons' as const },
].map(({ score, icon }) => ({
  id: score,
  value: score,
  label: `forms.options.score_${score}`,
  icon,
  iconClass: styles[score],
}))

/** Asks how a call was. */
export const CallFeedbackModal = observer(function CallFeedbackModal({ manager }: { manager: CallsManager }) {
  const t = useTranslation()
  const { oSessions } = useRoot().sessionsStore
  // Kept as a string and cast on confirming; the cast holds because SCORES offers nothing but
  // FeedbackScore values.
  const [score, setScore] = useState<string>(FeedbackScore.Excellent)
  const [comment, setComment] = useState('')
  // A comment of 512 still passes, 513 shows the error and blocks confirming. The length counts
  // UTF-16 units, so many emoji take two.
  const isLong = comment.length > MAX_COMMENT
  const { oDisabledCallFeedback } = manager._session.userSettingsStore
  // The checkbox shows the setting of the manager's own session but changes it in all sessions, so
  // that calls of the other accounts stop asking too.
  const disable = (value: boolean) => {
    for (const { userSettingsStore } of oSessions.values()) userSettingsStore.setDisabledCallFeedback(value)
  }
  // Confirming is also blocked while the first feedback in the list is the one already sent, so it
  // isn't sent twice.
  return (
    <ConfirmModal
      title={t('headers.dialogs.call_finished')}
      description={t('headers.content.call_feedback_content')}
      disabled={isLong || manager.oSentFeedback === manager.oCallsFeedbacks[0]}
      onCancel={() => void manager.resolveFeedback()}
      onConfirm={attempt(() => manager.resolveFeedback({ comment, score: score as FeedbackScore }))}
    >
      <RadioButtonIconGroup
        name="call-score"
        label={t('headers.content.call_feedback_content')}
        items={SCORES}
        value={score}
        onChange={setScore}
      />
      <TextArea
        name="call-comment"
        label={t('forms.labels.feedback_comments')}
        value={comment}
        error={isLong ? 'forms.errors.feedback_comments_long' : undefined}
        onChange={setComment}
      />
      <Checkbox
        name="call-feedback-off"
        label={t('forms.labels.do_not_ask_again')}
        value={oDisabledCallFeedback}
        onChange={disable}
      />
    </ConfirmModal>
  )
})
