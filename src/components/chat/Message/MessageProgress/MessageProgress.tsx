/*
 * Puts into words what a message that is not yet complete waits for, for both directions. The
 * outer component filters out messages without such a line and picks a half by direction. The
 * incoming half has its text from useArrival alone. The outgoing half joins each receiver's stored
 * status, job and channel into plain facts, lets describeProgress choose the one state worth
 * telling, and adds a button where something can be tried again. Both draw through Words, which
 * times its animation by the age of the message.
 */
import { observer } from 'mobx-react-lite'
import { type ReactNode, useState } from 'react'
import { useMessage, useSession } from 'src/components/contexts'
import { classNames } from 'src/components/UI/class-names'
import { LinkButton } from 'src/components/UI/LinkButton/LinkButton'
import { useTranslation } from 'src/components/UI/use-translation'
import { JobFailReason } from 'src/core/records/job-enums'
import { DeliverStatus, MessageType } from 'src/core/records/message-enums'
import { getContactFullName } from 'src/stores/contacts/contact-names'
import { ParticipantType } from 'src/stores/selection/participants'
import { ARRIVAL_TEXTS } from '../MessageStatus/message-status'
import { useArrival } from '../use-arrival'
import { describeProgress } from './message-progress'
import styles from './MessageProgress.module.css'

/** In words, what a message still waits for; nothing once it is where it belongs. */
export const MessageProgress = observer(function MessageProgress() {
  const { data, cIsReady, cIsSelf, cCompleted, isOutgoing } = useMessage()
  if (data.type !== MessageType.Editor || !cIsReady || cIsSelf || cCompleted) return null
  return isOutgoing ? <Sending /> : <Receiving />
})

const Receiving = observer(function Receiving() {
  const t = useTranslation()
  const arrival = useArrival()
  // A null arrival draws nothing. Only 'lost' takes the failed look; 'missing' and 'arriving'
  // count as merely late.
  return arrival && <Words isFailed={arrival === 'lost'}>{t(ARRIVAL_TEXTS[arrival])}</Words>
})

const Sending = observer(function Sending() {
  const t = useTranslation()
  const { contactsStore, jobsManagerStore: jobs, oRegisteredToSocket, userId, userSettingsStore } = useSession()
  const { data, chatId, oDetails, oDeliverStatuses, oSending } = useMessage()
  jobs.registry.observeJobs()
  // E-mail participants turn into an empty array, which flatMap drops. In a chat with one contact
  // only that contact stays; without a chat id, or where it is the user's own id, everybody does.
  const people = Object.values(oDetails!.receiversLists)
    .flat()
    .flatMap(participant => (participant.type === ParticipantType.Contact ? participant.contact : []))
    .filter(({ id }) => !chatId || chatId === userId || chatId === id)
  const receivers = people.map(contact => {
    const [job] = jobs.messageReceiverIndex.list(`${data.id}-${contact.id}`)
    return {
      id: contact.id,
      name: getContactFullName(contact, false, userSettingsStore.oLastNameIsFirst),
      status: oDeliverStatuses.get(contact.id) ?? {},
      job,
      isBeingSent: oSending && jobs.connectionsManager.cSender?.job.id === job?.id,
      isBlocked: contactsStore.oBlocks.has(contact.id),
      hindrance: (job && jobs.pendingChannels.get(contact.id)?.getHindrance(job)) ?? null,
    }
  })
  const progress = describeProgress(receivers)
  if (!progress) return null
  const { text, name, isFailed } = progress
  // A job that failed as Gone is left out, so on its own it brings up no button, although its
  // state is still told as a failure.
  const failed = receivers.flatMap(({ job }) => (job?.failed && job.failed !== JobFailReason.Gone ? job : []))
  // Here no job is left to recreate, only a failed status, so these receivers are kept by id and
  // go another way in retry.
  const lost = receivers.flatMap(({ id, job, status }) =>
    !job && !status.deliverTime && status.deliverStatus === DeliverStatus.Failed ? id : [],
  )
  // Retries every failed receiver in both lists, also those the line does not name because a state
  // of higher rank hides theirs.
  const retry = () => {
    void jobs.executeWithChunks(failed.map(job => ({ method: 'recreateFailedJob', job })))
    if (lost.length) void jobs.ends.deliverAnew(data.id, lost)
  }
  return (
    <Words isFailed={isFailed}>
      {t(isFailed || oRegisteredToSocket ? text : 'content.progress.unconnected', { name })}
      {failed.length + lost.length > 0 && <LinkButton onClick={retry}>{t('buttons.try_again')}</LinkButton>}
    </Words>
  )
})

/** Most messages arrive at once: only what takes longer is worth a line. */
// oxlint-disable-next-line mobx/missing-observer -- reads a date that never changes
function Words({ isFailed, children }: { isFailed?: boolean; children: ReactNode }) {
  const { createdAt } = useMessage().data
  // A negative delay starts a CSS animation part of the way through: for a message 4 seconds old
  // it is -4000ms, as if the animation had begun when the message was created. A creation time
  // ahead of this clock gives 0. The state keeps the first value, since a new delay at each render
  // would shift the running animation.
  const [animationDelay] = useState(() => `${Math.min(0, createdAt - Date.now())}ms`)
  return (
    <p className={classNames(styles.words, isFailed ? styles.failed : styles.late)} style={{ animationDelay }}>
      {children}
    </p>
  )
}
