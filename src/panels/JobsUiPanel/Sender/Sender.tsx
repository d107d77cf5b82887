/*
 * Shows the job that the connections manager is sending, with its channel above it, and a short
 * notice once sending stops. The current sender is read from the store, while an effect compares
 * it with the state before to tell an end from a mere absence.
 */
import { observer } from 'mobx-react-lite'
import { useEffect, useRef, useState } from 'react'
import { useSession } from 'src/components/contexts'
import { useTranslation } from 'src/components/UI/use-translation'
import { getChannelId } from 'src/stores/jobs/job-rules'
import type { JobSender } from 'src/stores/transfer/job-sender'
import type { MessageSender } from 'src/stores/transfer/message-sender'
import { JobItem } from '../JobItem/JobItem'
import { JobsChannelItem } from '../JobsChannelItem/JobsChannelItem'
import styles from './Sender.module.css'

const SENDER_PLACEHOLDER_MS = 5000

/** The job that is being sent; for a moment after the last one, that there is none. */
export const Sender = observer(function Sender() {
  const t = useTranslation()
  const { cSender } = useSession().jobsManagerStore.connectionsManager
  const isSending = Boolean(cSender)
  // A ref, since remembering the last state must not cause another drawing.
  const wasSending = useRef(false)
  const [hasEnded, setHasEnded] = useState(false)
  // Runs only when sending starts or stops. One sender directly following another leaves the flag
  // true, so no notice flashes between them. If sending resumes within the five seconds, the
  // clean-up stops the old timer.
  useEffect(() => {
    const isOver = wasSending.current && !isSending
    wasSending.current = isSending
    setHasEnded(isOver)
    if (!isOver) return
    const timer = setTimeout(() => setHasEnded(false), SENDER_PLACEHOLDER_MS)
    return () => clearTimeout(timer)
  }, [isSending])

  // The key gives each sender a fresh row, so the next job starts closed.
  if (cSender) return <RunningJob key={cSender.id} sender={cSender} />
  if (!hasEnded) return null
  return <div className={styles.placeholder}>{t('content.descriptions.no_active_job')}</div>
})

/**
 * A sender without progress leaves the bar's value undefined.
 */
const hasProgress = (sender: JobSender): sender is MessageSender => 'cProgress' in sender

const RunningJob = observer(function RunningJob({ sender }: { sender: JobSender }) {
  const [isShown, setIsShown] = useState(false)
  return (
    <div className={styles.sender}>
      <ul>
        <JobsChannelItem channelId={getChannelId(sender.job)} sending />
      </ul>
      <JobItem
        job={sender.job}
        sending
        show={isShown}
        progress={hasProgress(sender) ? sender.cProgress : undefined}
        speed={sender.cSpeed}
        onClick={() => setIsShown(!isShown)}
      />
    </div>
  )
})
