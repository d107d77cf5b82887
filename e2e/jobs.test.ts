import { expect, test } from 'vitest'
import { setUpApp } from './harness.ts'

const app = setUpApp()

test('a message for somebody who is away waits in the jobs panel, and arrives once they are there', async () => {
  const anna = await app.open()
  await app.signIn(anna, 'anna')
  const [ben, clara] = [app.idOf('ben'), app.idOf('clara')]
  const messageId = await anna.evaluate(
    async receivers => {
      const { db, jobsManagerStore, panelsStore } = globalThis.root!.sessionsStore.cActiveSession!
      const [id, now] = [crypto.randomUUID(), Date.now()]
      const message = { id, type: 'Editor' as never, createdAt: now, savedAt: now, draft: false, read: true }
      await db.Message.create(
        [],
        { ...message, eHtml: '<p>The results are here.</p>' },
        receivers.map(contactId => ({ listType: 'to' as never, messageId: id, contactId })),
      )
      await jobsManagerStore.savePendingJobs(jobsManagerStore.getSendJobs(id, receivers))
      panelsStore.enableJobsPanel()
      return id
    },
    [ben, clara],
  )
  const panel = anna.getByRole('region', { name: 'Jobs' })
  await panel.getByText('Adler, Ben').click()
  await panel.getByText(/\d\d:\d\d:\d\d/).click()
  await panel.getByText('The results are here.').waitFor()
  const readPushes = async () => (await app.control<{ userId: string }[]>('GET pushes')).map(({ userId }) => userId)
  await expect.poll(readPushes).toEqual([ben, clara])

  const device = await app.open()
  await app.signIn(device, 'ben')
  await expect.poll(() => panel.getByText('Adler, Ben').count(), { timeout: 15_000 }).toBe(0)
  await panel.getByText('Moreau, Clara').waitFor()
  const arrived = await device.evaluate(
    id => globalThis.root!.sessionsStore.cActiveSession!.db.Message.read.single(id),
    messageId,
  )
  expect(arrived?.eHtml).toBe('<p>The results are here.</p>')

  await panel.getByRole('button', { name: 'Delete these pending jobs' }).click()
  await anna.getByRole('dialog', { name: 'Delete these pending jobs?' }).getByRole('button', { name: 'OK' }).click()
  await panel.getByText('No jobs').waitFor()
  const receivers = await anna.evaluate(
    id => globalThis.root!.sessionsStore.cActiveSession!.db.MessageReceiver.read.byMessageId(id),
    messageId,
  )
  expect(receivers.map(({ deliverTime, deliverStatus }) => [Boolean(deliverTime), deliverStatus])).toEqual([
    [true, undefined],
    [false, 'Failed'],
  ])
})
