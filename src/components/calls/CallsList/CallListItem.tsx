/*
 * Draws one call of the list: its first person, the time it has been held, the other people, the
 * user of its session and, for the active call, the ways to answer. The call comes from context
 * and not from props, so the context around an item decides what it shows. Answers reads the same
 * call, and whether it is held decides between resuming and accepting, closing and declining.
 * HeldTime and OtherPeople get plain values and read no store.
 */
import { observer } from 'mobx-react-lite'
import { useEffect, useState, useSyncExternalStore } from 'react'
import { Avatar, AvatarPulsation } from 'src/components/UI/Avatar/Avatar'
import { Button, ButtonTheme } from 'src/components/UI/Button/Button'
import { classNames } from 'src/components/UI/class-names'
import { Icon, type IconName } from 'src/components/UI/Icon/Icon'
import { PopupActions } from 'src/components/UI/PopupActions/PopupActions'
import { Tooltip } from 'src/components/UI/Tooltip/Tooltip'
import { useSettled } from 'src/components/UI/use-settled'
import { useTranslation } from 'src/components/UI/use-translation'
import { getContactAvatarProps } from 'src/components/contacts/contact-avatar'
import { ContactItem } from 'src/components/contacts/ContactItem/ContactItem'
import { useCall, useRoot } from 'src/components/contexts'
import { formatDuration } from 'src/core/language/formatters'
import { StopWatch } from 'src/core/time/stop-watch'
import type { ShortContact } from 'src/storage/records'
import { getContactFullName } from 'src/stores/contacts/contact-names'
import styles from './CallsList.module.css'

const LAST_MINUTE = 60_000
const MAX_AVATARS = 5

/** How long a call has waited, and when it ends by itself. */
// oxlint-disable-next-line mobx/missing-observer -- reads no store
function HeldTime({ since, limit }: { since: number; limit: number }) {
  // Made once per mount. The item mounts HeldTime only while its call is held, so a later hold
  // starts with a new watch.
  const [watch] = useState(() => new StopWatch())
  const text = useSyncExternalStore(watch.subscribe, watch.getText)
  // The snapshot is a boolean, so this subscription asks for a render only when it flips. With a
  // limit of 600,000 ms the time turns late after 540,000 ms.
  const isLate = useSyncExternalStore(watch.subscribe, () => watch.getDuration() > limit - LAST_MINUTE)
  // The returned stop is the cleanup: it runs on unmount and before a start with another since, so
  // each start is paired with a stop.
  useEffect(() => {
    watch.start(since)
    return watch.stop
  }, [watch, since])
  return (
    <time className={classNames(styles.time, isLate && styles.late)}>
      <b>{text}</b> / {formatDuration(limit)}
    </time>
  )
}

// oxlint-disable-next-line mobx/missing-observer -- reads no store
function OtherPeople({ people }: { people: readonly ShortContact[] }) {
  const t = useTranslation()
  // Seven people give five avatars and a +2; five or fewer give zero or less and no button. The
  // popup lists all seven, not just the two left over.
  const rest = people.length - MAX_AVATARS
  return (
    <>
      {people.slice(0, MAX_AVATARS).map(contact => (
        <Avatar key={contact.id} size={20} {...getContactAvatarProps(contact)} />
      ))}
      {rest > 0 && (
        <PopupActions
          renderOpener={(isOpen, toggle) => (
            <button
              type="button"
              className={styles.more}
              aria-expanded={isOpen}
              aria-label={t('content.descriptions.call_participants')}
              onClick={toggle}
            >
              +{rest}
            </button>
          )}
        >
          {() => people.map(contact => <ContactItem key={contact.id} contactData={contact} />)}
        </PopupActions>
      )}
    </>
  )
}

/**
 * The label is passed on twice, as the button's label and as its tooltip, because the button
 * itself holds only an icon.
 */
type WideProps = { icon: IconName; label: string; theme?: ButtonTheme; className?: string; onClick: () => void }

// oxlint-disable-next-line mobx/missing-observer -- reads no store
const Wide = ({ icon, label, theme, className, onClick }: WideProps) => (
  <Button
    theme={theme}
    label={label}
    tooltipText={label}
    tooltipClass={styles.wide}
    className={className}
    onClick={onClick}
  >
    <Icon name={icon} size={26} />
  </Button>
)

/** What can be done with a call that rings or waits. It may come up under a finger that is on its way to something else. */
const Answers = observer(function Answers() {
  const t = useTranslation()
  const call = useCall()
  // Until the call has settled the fieldset is disabled, and with it the buttons inside, so a tap
  // meant for something else neither answers nor declines.
  const isSettled = useSettled(call)
  // The store is taken as present; without it this line would throw.
  const { cActiveCall } = useRoot().sessionsCallsStore!
  const { cIsHolded, oMergeRequested, oMergeDeclined } = call
  // A held call is resumed, a ringing one accepted; both take the same flag for video.
  const answer = (withVideo: boolean) => (cIsHolded ? call.resumeCall(withVideo) : call.acceptCall(withVideo))
  // Merging is offered only with an active call that has no remote owner and runs on the same
  // session, and not after it was declined. While a request is open the button stays but is
  // disabled.
  const canMerge = cActiveCall && !cActiveCall.oRemoteOwner && cActiveCall._session === call._session && !oMergeDeclined
  return (
    <fieldset role="presentation" disabled={!isSettled} className={styles.answers}>
      <Wide icon="videoCall" label={t('buttons.accept_with_video')} onClick={() => answer(true)} />
      <Wide
        icon="audioCall"
        theme={ButtonTheme.Secondary}
        label={t('buttons.accept_with_micro')}
        onClick={() => answer(false)}
      />
      {cIsHolded ? (
        <Button icon="mailTo" tooltipText={t('buttons.call_chat')} onClick={call.openChatWithParticipants} />
      ) : (
        <Button icon="onHoldCall" tooltipText={t('buttons.call_hold')} onClick={() => call.acceptCall(false, true)} />
      )}
      {canMerge && (
        <Button
          icon="mergeCall"
          tooltipText={t('buttons.merge_call')}
          disabled={oMergeRequested}
          onClick={() => call.requestMergeCall(cActiveCall.id)}
        />
      )}
      <Wide
        icon="close"
        theme={ButtonTheme.Secondary}
        label={t(cIsHolded ? 'buttons.call_end_call' : 'buttons.call_decline')}
        className={styles.ends}
        onClick={() => (cIsHolded ? call.closeCall() : call.declineCall())}
      />
    </fieldset>
  )
})

/** One call, with whoever has made it first. */
export const CallListItem = observer(function CallListItem({
  active,
  onClick,
}: {
  /**
   * Brings up Answers and the notice about an open merge request; an item that isn't active shows
   * neither.
   */
  active: boolean
  onClick: () => void
}) {
  const t = useTranslation()
  const call = useCall()
  const { oRemoteOwner, oParticipants, oHoldStartTime, oMergeRequested, _session: session } = call
  // Empty when no participant matches the remote owner; the participants then keep their order.
  const owner = oParticipants.filter(({ userId }) => userId === oRemoteOwner)
  const rest = oParticipants.filter(participant => !owner.includes(participant))
  // With participants A, B and C, and C as the owner, first is C and others are A and B. Without
  // participants first is undefined.
  const [first, ...others] = [...owner, ...rest].map(({ cContact }) => cContact)
  const { cFormattedUserData: user, userSettingsStore } = session
  // Compared with null, so a start time of 0 would still count as held.
  const isHeld = oHoldStartTime !== null
  const name = user ? getContactFullName(user, false, userSettingsStore.oLastNameIsFirst) : ''
  // Has to stay below the hooks, which must run in the same order on each render.
  if (!first) return null
  return (
    <li className={classNames(styles.call, active && styles.active)}>
      <ContactItem
        contactData={first}
        active={active}
        pulsation={isHeld ? undefined : AvatarPulsation.Success}
        onClick={onClick}
        className={styles.person}
        centerBottomContent={
          (isHeld || others.length > 0) && (
            <div className={styles.with}>
              {isHeld && <HeldTime since={oHoldStartTime} limit={userSettingsStore.oTerminateHeldCallAfter} />}
              <OtherPeople people={others} />
            </div>
          )
        }
        rightContent={
          user && (
            <Tooltip text={t(isHeld ? 'content.labels.held_by' : 'content.labels.called_by', { name })}>
              <span>
                <Avatar size={20} {...getContactAvatarProps(user)} />
              </span>
            </Tooltip>
          )
        }
      />
      {active && <Answers />}
      {active && oMergeRequested && (
        <p className={styles.waits}>
          <Icon name="mergeCall" size={20} />
          {t('content.descriptions.wait_merge_confirm')}
        </p>
      )}
    </li>
  )
})
