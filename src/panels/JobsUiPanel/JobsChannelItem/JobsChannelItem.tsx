/*
 * Draws a receiver or an own device as a row, with its jobs unfolded below while the row is
 * active. The channel id decides whether the party is looked up among the devices or the contacts,
 * and both kinds take the same props. The actions are passed into the party's row, while the jobs
 * follow outside it. The parent opens and closes the row through onClick; which job shows its
 * message is kept here, in Jobs.
 */
import { observer } from 'mobx-react-lite'
import { type ReactNode, useEffect, useState } from 'react'
import { ContactItem } from 'src/components/contacts/ContactItem/ContactItem'
import { ListItem } from 'src/components/contacts/ListItem/ListItem'
import { useSession } from 'src/components/contexts'
import { DeviceItem } from 'src/components/devices/DeviceItem'
import { RowGuard } from 'src/components/UI/Guard/RowGuard'
import { IconButton } from 'src/components/UI/IconButton/IconButton'
import { formatBadgeCount } from 'src/components/UI/Indicator/format-badge-count'
import { Indicator } from 'src/components/UI/Indicator/Indicator'
import { useTranslation } from 'src/components/UI/use-translation'
import type { ShortContact } from 'src/storage/records'
import type { Hindrance } from 'src/stores/jobs/channel-rules'
import { isInternalChannel, type JobsById } from 'src/stores/jobs/job-rules'
import { HINDRANCE_TEXTS } from '../hindrance-texts'
import { JobAbout } from '../JobAbout/JobAbout'
import { FAILURE_TEXTS, JobItem } from '../JobItem/JobItem'
import { useRowSteps } from '../use-row-steps'
import styles from './JobsChannelItem.module.css'

/**
 * Without failed the jobs are treated as pending, in the texts as well as in what the buttons do.
 */
type Props = {
  /** The jobs are a plain map: the rows are built anew whenever this changes. */
  stateKey?: number | null
  channelId: string
  /**
   * When it is missing or empty, the row has neither a count nor a button to delete.
   */
  jobs?: JobsById
  failed?: boolean
  /**
   * Unfolds the jobs. A failed row that is open no longer sums up its first failure, since the
   * jobs below tell of it.
   */
  active?: boolean
  /** Stands above the lists: only whom or what the running job is for. */
  sending?: boolean
  onClick?: (channelId: string) => void
  /**
   * Shown as the note below the name, except on a closed failed row, where the failure takes that
   * place.
   */
  hindrance?: Hindrance | null
  /** Where the target rests after time-outs. */
  onUnblock?: () => void
}

/** A receiver or an own device, with the jobs for it. */
export const JobsChannelItem = observer(function JobsChannelItem(props: Props) {
  const { channelId, jobs, failed, active, sending, hindrance, onClick } = props
  const t = useTranslation()
  const isDevice = isInternalChannel(channelId)
  // Both candidates are defined at module level, so a new drawing keeps the component type, and
  // with it the contact that has been loaded. A component created here would start afresh each
  // time.
  const Party = isDevice ? DeviceParty : ContactParty
  return (
    <li>
      <RowGuard>
        <Party
          id={channelId}
          failed={failed && !active}
          active={active}
          note={
            failed && !active ? (
              <Failure jobs={jobs} namesMessage={!isDevice} />
            ) : (
              hindrance && t(HINDRANCE_TEXTS[hindrance])
            )
          }
          onClick={onClick && (() => onClick(channelId))}
        >
          {!sending && <Actions {...props} />}
        </Party>
      </RowGuard>
      {active && !sending && jobs && <Jobs stateKey={props.stateKey} jobs={jobs} failed={failed} />}
    </li>
  )
})

/** Of what has failed the first one is named at once: message, file and reason. */
const Failure = observer(function Failure({ jobs, namesMessage }: Pick<Props, 'jobs'> & { namesMessage: boolean }) {
  const t = useTranslation()
  // A map keeps the order of insertion, so this is the job that was put in first. Without jobs it
  // is undefined and nothing is drawn.
  const [first] = jobs?.values() ?? []
  return (
    <>
      {first?.failed && <div className={styles.failure}>{t(FAILURE_TEXTS[first.failed])}</div>}
      {namesMessage && first && 'messageId' in first && <JobAbout messageId={first.messageId} />}
    </>
  )
})

/**
 * The stateKey is passed in but not read: an observer component skips drawing when its props are
 * the same, so for a map changed in place the new key is what brings the rows up to date.
 */
const Jobs = observer(function Jobs({ jobs, failed }: Pick<Props, 'stateKey' | 'failed'> & { jobs: JobsById }) {
  // One id at most: opening a second job closes the first, and a click on the open one sets null.
  const [shownId, setShownId] = useState<string | null>(null)
  // Only the first rowsCount jobs are drawn. While there are more, an empty last item is handed to
  // the hook through setEnd: with 120 jobs and a count of 50 that makes 50 rows and this item, and
  // with exactly 50 jobs the item is absent.
  const [rowsCount, setEnd] = useRowSteps()
  return (
    <ul className={styles.jobs}>
      {[...jobs.values()].slice(0, rowsCount).map(job => (
        <li key={job.id}>
          <RowGuard>
            <JobItem
              job={job}
              pending={!failed}
              failed={failed}
              show={job.id === shownId}
              onClick={id => setShownId(id === shownId ? null : id)}
            />
          </RowGuard>
        </li>
      ))}
      {jobs.size > rowsCount && <li ref={setEnd} className={styles.more} />}
    </ul>
  )
})

/** None of them opens or closes the row. */
const Actions = observer(function Actions({ channelId, jobs, failed, onUnblock }: Props) {
  const t = useTranslation()
  // Recreating starts at once. Deleting only leaves the channel id in the store as a request, and
  // DeleteQuestions asks before anything is removed.
  const manager = useSession().jobsManagerStore
  // The buttons' own handlers run first, then the click stops at this wrapper and doesn't bubble
  // on to the row.
  return (
    <div className={styles.actions} onClick={event => event.stopPropagation()}>
      {Boolean(jobs?.size) && <Indicator>{formatBadgeCount(jobs!.size)}</Indicator>}
      <div>
        {onUnblock && (
          <IconButton
            box={28}
            icon="lockInactiveDisabled"
            tooltipText={t('content.descriptions.unblock_channel')}
            onClick={onUnblock}
          />
        )}
        {failed && (
          <IconButton
            box={28}
            icon="refresh"
            tooltipText={t('content.descriptions.recreate_channel_failed_jobs')}
            onClick={() => manager.recreateChannelFailedJobs(channelId)}
          />
        )}
        {Boolean(jobs?.size) && (
          <IconButton
            box={28}
            icon="trashcan"
            tooltipText={t(`content.descriptions.delete_channel_${failed ? 'failed' : 'pending'}_jobs`)}
            onClick={() =>
              failed
                ? manager.setRequestDeleteChannelFailedJobs(channelId)
                : manager.setRequestDeleteChannelPendingJobs(channelId)
            }
          />
        )}
      </div>
    </div>
  )
})

/**
 * What the two kinds of party have in common, so that the row can use either without knowing which
 * it has.
 */
type PartyProps = {
  id: string
  /** The note says what and why, and takes the room of the place. */
  failed?: boolean
  active?: boolean
  /** Below the name. */
  note?: ReactNode
  onClick?: () => void
  /**
   * The actions, or false for the running job above the lists.
   */
  children: ReactNode
}

const DeviceParty = observer(function DeviceParty({ id, active, note, onClick, children }: PartyProps) {
  const t = useTranslation()
  const { devicesStore } = useSession()
  // Undefined both when there is no devices store and when the store doesn't know the id.
  const device = devicesStore?.oDevices.get(id)
  // A device found means that the store exists, which is why it can be asserted below.
  if (device) {
    return (
      <ul className={onClick ? undefined : styles.still}>
        <DeviceItem
          device={device}
          isOnline={devicesStore!.oOnlineDevices.includes(id)}
          note={note}
          active={active}
          onClick={onClick}
        >
          {children}
        </DeviceItem>
      </ul>
    )
  }
  // An unknown device still gets a row with its actions, so its jobs can be deleted. The note is
  // left out here.
  return (
    <ListItem
      centerTopContent={t('content.labels.unknown')}
      rightContent={children}
      active={active}
      onClick={onClick}
    />
  )
})

/**
 * The rest in row is active and onClick, passed on alike to the contact and to its substitute.
 */
const ContactParty = observer(function ContactParty({ id, failed, note, children, ...row }: PartyProps) {
  const { contactsStore } = useSession()
  const [contact, setContact] = useState<ShortContact | null>(null)
  useEffect(() => {
    // An answer for a former id, or one after unmounting, is dropped, so it can't overwrite a
    // newer contact.
    let isShown = true
    contactsStore.getShortContact(id).then(
      found => isShown && setContact(found),
      () => undefined,
    )
    return () => void (isShown = false)
  }, [contactsStore, id])
  // Until the contact is found, or when the lookup fails, a row without a name stands in and keeps
  // the actions within reach. A closed failed row hides the details to make room for the note.
  return contact ? (
    <ContactItem
      contactData={contact}
      config={{ showDetails: !failed }}
      centerBottomContent={note}
      rightContent={children}
      {...row}
    />
  ) : (
    <ListItem rightContent={children} {...row} />
  )
})
