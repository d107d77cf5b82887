/*
 * Drives the jobs panel through its buttons, tabs and keys, with a real jobs store on top of a
 * hand-made session. Before each test three jobs are queued, two for Anna and one for Ben, and the
 * panel is drawn together with the questions that belong to it. The tests then change the store or
 * the pretended connection inside `act` and read the outcome from the page. Since the store, the
 * connection and the panel flags are module variables, the tests depend on the set-up and the
 * clean-up around them.
 */
import { act, cleanup, fireEvent, render, screen, waitFor, within } from '@testing-library/react'
import { observable, runInAction } from 'mobx'
import { afterEach, beforeEach, expect, it, onTestFinished, vi } from 'vitest'
import { RestApi } from 'src/api/rest-api'
import { RootContext, SessionContext } from 'src/components/contexts'
import { JobFailReason, RefusalReason } from 'src/core/records/job-enums'
import { MessageType } from 'src/core/records/message-enums'
import { PanelId } from 'src/core/base/panel-id'
import type { ExternalJobsChannel } from 'src/stores/jobs/jobs-channel'
import type { RootStore } from 'src/stores/root-store'
import type { SessionStore } from 'src/stores/session/session-store'
import { JobsManagerStore } from 'src/stores/jobs/jobs-manager-store'
import { PanelRenderer } from '../PanelRenderer/PanelRenderer'
import { Questions } from '../Questions/Questions'
import { JobsUiPanel } from './JobsUiPanel'

// Stands in for the drawn message, so a test can tell by the id which message a job shows.
vi.mock('./JobItem/JobMessage', () => ({
  JobMessage: ({ messageId }: { messageId: string }) => <p>{`Text of ${messageId}`}</p>,
}))

const [ANNA, BEN] = ['2000000000000002', '3000000000000003']
const NAMES: Record<string, string> = { [ANNA]: 'Anna', [BEN]: 'Ben' }

type Sender = { id: string; job: object; cSpeed: number; cProgress?: object }
/**
 * Shallow, so that a sender put in here stays the very object the test made, and its job the one
 * held by the channel.
 */
const connections = observable(
  { cSender: null as Sender | null, handleExecuteJob: () => {}, destroy: () => {} },
  {},
  { deep: false },
)
const panels = observable({
  cJobsIsVisible: true,
  disableJobsPanel: vi.fn(),
  enableJobsPanel: vi.fn(),
  isInSight: () => true,
})
/**
 * Inside `act`, so React has drawn the change before the next line of a test runs.
 */
const show = (isShown: boolean) => act(() => runInAction(() => void (panels.cJobsIsVisible = isShown)))
const days = 86_400_000
let jobs: JobsManagerStore

/** The real jobs of a session whose receivers can't be reached. */
beforeEach(async () => {
  // Asked for a second later, which a busy machine may take for a test.
  vi.spyOn(RestApi, 'sendPushes').mockResolvedValue({ success: false, data: null, errors: [] })
  // Answers a subscription at once with one fixed value and reports nothing afterwards. Later
  // changes of a status come from the tests, which set them on the channel.
  const known = (value: unknown) => ({
    subscribe: (id: string, callback: (id: string, value: unknown) => void) => callback(id, value),
    unsubscribe: () => {},
  })
  // Writes succeed without storing anything, so what the tests check is the state the store holds
  // in memory.
  const write = () => Promise.resolve()
  const session = {
    userId: '1000000000000001',
    oRegisteredToSocket: true,
    comStatusesStore: known(false),
    activeDeviceStatusesStore: known(null),
    db: {
      jobs: { Job: { createDeleteMultiple: write, update: { priority: write } } },
      MessageReceiver: { update: { statuses: write } },
      Message: {
        read: { single: async (id: string) => ({ type: MessageType.Editor, eHtml: `<p>Results: ${id}</p>` }) },
      },
      File: { read: { byMessageId: async () => [{ name: 'scan.png' }] } },
    },
    chatStore: { handleUpdateMessageReceiverStatuses: () => {} },
    contactsStore: {
      oBlocks: new Set(),
      getShortContact: async (id: string) => ({ id, accountType: 'private_user', name: NAMES[id] }),
    },
    panelsStore: panels,
    userSettingsStore: { oTimezone: 'UTC', oUse24HourTime: true, oExternalJobTimeout: days },
    jobsManagerStore: null as JobsManagerStore | null,
  }
  // This object outlives a test, so a sender left by the one before must go before the new store
  // sees it.
  connections.cSender = null
  // Store and session need each other: the session is made with null in this place, handed to the
  // constructor, and completed on the next line, before anything is drawn.
  jobs = new JobsManagerStore(session as unknown as SessionStore, connections as never)
  session.jobsManagerStore = jobs
  // Gives three pending jobs: `first` for Anna and Ben, `second` for Anna alone. The counts and
  // indexes in the tests rest on this.
  await jobs.savePendingJobs([...jobs.getSendJobs('first', [ANNA, BEN]), ...jobs.getSendJobs('second', [ANNA])])
  render(
    <SessionContext value={session as unknown as SessionStore}>
      <RootContext value={{ notificationsStore: { firstPanelErrors: new Map() } } as unknown as RootStore}>
        <PanelRenderer panel={PanelId.Jobs}>
          <JobsUiPanel />
          <Questions over={PanelId.Jobs} />
        </PanelRenderer>
      </RootContext>
    </SessionContext>,
  )
  // Names are loaded asynchronously; once this one is there, the tests can use plain `getBy`
  // queries on the rows.
  await screen.findByText('Anna')
})
// The components go before the store they read. Real timers must be back for the next set-up,
// which waits for a name to appear.
afterEach(() => {
  cleanup()
  jobs.destroy()
  vi.useRealTimers()
})

const D = 'content.descriptions'
/**
 * Several rows can have a button of the same name; `index` picks one in page order.
 */
const press = (name: string, index = 0) => fireEvent.click(screen.getAllByRole('button', { name })[index])
/**
 * A pattern rather than the exact name, so that further text in the tab, such as a count, does no
 * harm.
 */
const openTab = (name: string) => fireEvent.click(screen.getByRole('tab', { name: new RegExp(`${D}.${name}`) }))
const confirm = () => fireEvent.keyDown(document.body, { key: 'Enter' })

it('deletes after a question only; what has failed is tried again without one', async () => {
  press(`${D}.delete_all_pending_jobs`)
  expect(screen.getByRole('dialog').textContent).toContain(`${D}.delete_all_pending_jobs_title`)
  fireEvent.keyDown(document.body, { key: 'Escape' })
  // Escape withdrew the request, and all three jobs are still there.
  expect([jobs.oRequestDeleteAllPendingJobs, jobs.cPendingJobsCount]).toEqual([false, 3])

  const [job] = jobs.pendingChannels.get(BEN)!.jobs.values()
  act(() => void jobs.failJob(job, JobFailReason.Error))
  openTab('failed_tasks')
  await screen.findByText('Ben')
  // The failed list empties straight away, with no dialog to confirm in between.
  press(`${D}.recreate_all_failed_jobs`)
  await screen.findByText(`${D}.no_jobs_title`)
  openTab('pending_tasks')
  press(`${D}.delete_all_pending_jobs`)
  confirm()
  await screen.findByText(`${D}.no_jobs_title`)
  expect(jobs.cPendingJobsCount).toBe(0)
})

it('shows what a job is about, and changes its priority', async () => {
  fireEvent.click(screen.getByText('Anna'))
  // With Anna's row open, the closed rows begin with her two jobs, so index 1 is `second`.
  fireEvent.click(document.querySelectorAll('[aria-expanded=false]')[1])
  await screen.findByText('Text of second')
  // The button says 5 although the stored priority is null: the default is shown until one is
  // chosen.
  press(`${D}.change_job_priority: 5`, 1)
  const dialog = screen.getByRole('dialog')
  await within(dialog).findByText('Text of second')
  // End moves the slider to its last position, 8, which stands for priority 9.
  fireEvent.keyDown(within(dialog).getByRole('slider'), { key: 'End' })
  confirm()
  await screen.findByRole('button', { name: `${D}.change_job_priority: 9` })
  // The first job keeps its null, so only the chosen one was changed.
  const priorities = [...jobs.pendingChannels.get(ANNA)!.jobs.values()].map(({ priority }) => priority)
  expect(priorities).toEqual([null, 9])
})

it('says why a job waits, and why it failed', async () => {
  const channel = jobs.pendingChannels.get(BEN) as ExternalJobsChannel
  const [job] = channel.jobs.values()
  // A function, because the row has to be read anew after each change.
  const row = () => screen.getByText('Ben').closest('li')!.textContent
  // The reasons appear one after the other: not allowed until the status is set, then offline
  // until a device is known, then none.
  expect(row()).toContain(`${D}.job_not_allowed`)
  act(() => channel.setComStatus(true))
  expect(row()).toContain(`${D}.offline`)
  act(() => channel.setActiveDeviceId('device'))
  expect(row()).not.toContain(D)
  act(() => {
    const other = jobs.pendingChannels.get(ANNA) as ExternalJobsChannel
    other.setComStatus(true)
    other.setActiveDeviceId('other') // while there is nobody else to send to, no target rests
    // Five decreases bring Ben's target to rest, after which the row reports a missing answer and
    // offers to unblock.
    for (let timeouts = 0; timeouts < 5; timeouts++) jobs.decreaseTargetQuality(`device-${BEN}`)
  })
  expect(row()).toContain(`${D}.job_no_answer`)
  press(`${D}.unblock_channel`)
  act(() => jobs.ends.handleRefusal(job, false, RefusalReason.NoRoom))
  fireEvent.click(screen.getByText('Ben'))
  // Two occurrences cut the text into three parts.
  expect(row()!.split(`${D}.job_no_room`)).toHaveLength(3) // below the name, and at the job
  press(`${D}.unblock_channel`)
  expect(screen.queryByRole('button', { name: `${D}.unblock_channel` })).toBeNull()
  act(() => void jobs.failJob(job, JobFailReason.Expired))
  openTab('failed_tasks')
  fireEvent.click(await screen.findByText('Ben'))
  expect(row()).toContain(`${D}.job_expired`)
})

it('a damaged job takes no other with it', () => {
  // The drawing error is reported on the console, which would clutter the test output.
  vi.spyOn(console, 'error').mockReturnValue()
  const [job] = jobs.pendingChannels.get(ANNA)!.jobs.values()
  // An object where a number is due makes the drawing of this one job fail.
  Object.assign(job, { priority: {} })
  fireEvent.click(screen.getByText('Anna'))
  expect(screen.getByText(`${D}.entry_not_shown`)).toBeTruthy()
  // Anna has two jobs; the intact one still has its button.
  expect(screen.getAllByRole('button', { name: `${D}.delete_job` })).toHaveLength(1)
})

it('a question about a job goes with the job', async () => {
  fireEvent.click(screen.getByText('Ben'))
  press(`${D}.delete_job`)
  expect(screen.getByRole('dialog')).toBeTruthy()
  // The job is removed behind the open dialog, without any answer to the question.
  act(() => void jobs.deleteMessageJobs(['first']))
  await waitFor(() => expect(screen.queryByRole('dialog')).toBeNull())
})

it('shows the running job, and for a moment that none is left', () => {
  // Switched on only now, since the set-up waits in real time.
  vi.useFakeTimers()
  const [job] = jobs.pendingChannels.get(ANNA)!.jobs.values()
  // 9 of 12 parts are left at 3000 each, so 27,000 milliseconds, shown as 00:27; the progress of
  // 0.25 becomes 25 in the bar.
  const cProgress = { cur: 3, total: 12, progress: 0.25 }
  const run = (sender: Sender | null) => {
    act(() => runInAction(() => void (connections.cSender = sender)))
  }
  // Nothing was sent before, so there is no end to announce yet.
  expect(screen.queryByText(`${D}.no_active_job`)).toBeNull()
  run({ id: 'sender', job, cSpeed: 3000, cProgress })
  expect(screen.getByRole('progressbar').getAttribute('aria-valuenow')).toBe('25')
  expect(screen.getByText('00:27')).toBeTruthy()
  run(null)
  expect(screen.getByText(`${D}.no_active_job`)).toBeTruthy()
  // Just as long as the notice stays, so its timer fires here.
  act(() => void vi.advanceTimersByTime(5000))
  expect(screen.queryByText(`${D}.no_active_job`)).toBeNull()
})

it('opens with what has failed, and names message, file and reason', async () => {
  const [job] = jobs.pendingChannels.get(BEN)!.jobs.values()
  act(() => void jobs.failJob(job, JobFailReason.Error))
  // Hiding unmounts the lists, and showing them picks the first tab anew. Without this the pending
  // tab would stay open despite the failed job.
  show(false)
  show(true)
  const row = (await screen.findByText('Ben')).closest('li')!
  await within(row).findByText('Results: first · scan.png')
  expect(row.textContent).toContain(`${D}.job_error`)
})

it('of thousands of receivers, those in view are drawn; more follow at their end', async () => {
  // Each new observer replaces this function, so a call reaches the one made last.
  let reachEnd = () => {}
  class Observer {
    constructor(report: (entries: { isIntersecting: boolean }[]) => void) {
      reachEnd = () => report([{ isIntersecting: true }])
    }
    observe() {}
    disconnect() {}
  }
  // Must be in place before the jobs are added: an observer is made only once there are more rows
  // than are drawn.
  vi.stubGlobal('IntersectionObserver', Observer)
  onTestFinished(() => void vi.unstubAllGlobals())
  // 118 more receivers make 120 with Anna and Ben. The numbers stay below 2^53, so adding `i`
  // gives distinct, exact ids.
  const others = Array.from({ length: 118 }, (_, i) => String(4e15 + i))
  await act(() => jobs.savePendingJobs(jobs.getSendJobs('third', others)))
  const countRows = () => document.querySelectorAll('ul > li').length
  // 50 rows and the marker at the end; then 100 and the marker; then all 120 without it, as the
  // limit of 150 is no longer exceeded.
  expect(countRows()).toBe(51)
  act(reachEnd)
  expect(countRows()).toBe(101)
  act(reachEnd)
  expect(countRows()).toBe(120)
})
