/*
 * Sends messages between separately signed-in people and devices, and compares text, read state
 * and file digests on each side with what was written. Every test opens a chat by name, writes as
 * a person would and polls the receiver's stored messages, since delivery takes its time. Beyond
 * the plain case they cover a second device, a double press on the button and a receiver whose
 * disk is full.
 */
import { randomBytes } from 'node:crypto'
import { mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import * as inside from './app-inside.ts'
import { setUpApp } from './harness.ts'
import { getField, getTile } from './message-field.ts'
import { still, waitForCode } from './waiting.ts'

const app = setUpApp()

/**
 * Online first: a message is to go to a device that is already connected.
 */
async function enter(user: string): Promise<Page> {
  const page = await app.enter(user)
  await inside.waitUntilOnline(page)
  return page
}

/** The device gets copies from the user's other ones. */
async function enableSync(page: Page, user: string) {
  // Asking comes first, because it causes the code to be mailed that the next line waits for.
  await inside.askForCopies(page)
  await inside.confirmDeviceAction(page, await waitForCode(app, `${user}@example.org`))
}

/** Opens the chat with somebody who is found by name. */
async function openChat(page: Page, name: string) {
  await page.getByPlaceholder('Search').first().fill(name)
  await page.getByRole('listitem').filter({ hasText: name }).click()
  await getField(page).waitFor()
}

/** The messages with somebody, with the digests of their files. */
const readMessages = async (page: Page, partner: string) =>
  (await inside.readMessages(page, app.idOf(partner))).map(({ text, isRead, files }) => ({ text, isRead, files }))

/** As a person does it: text, then files. */
async function write(page: Page, text: string, ...files: { name: string; buffer: Buffer }[]) {
  await getField(page).click()
  await page.keyboard.type(text)
  // With no files there is no last tile to wait for.
  if (!files.length) return
  // From the disk: the browser would spend seconds on what it is sent.
  const folder = await mkdtemp(join(tmpdir(), 'quorl-sent-'))
  // All files share one folder, so their names must differ.
  await Promise.all(files.map(({ name, buffer }) => writeFile(join(folder, name), buffer)))
  await page.locator('input[type=file]').setInputFiles(files.map(({ name }) => join(folder, name)))
  await getTile(page, files.at(-1)!.name).waitFor()
  // Not before the tile is there, as the browser reads from these paths until then.
  await rm(folder, { recursive: true })
}

test('a message with a file arrives in the chat list of its receiver, and on the receiver’s other device', async () => {
  // Ben's first device has to be signed in before his second, or it would be the one that gets the
  // message directly and the copy would not be tested.
  const [anna, other] = [await enter('anna'), await enter('ben')]
  await enableSync(other, 'ben')
  const ben = await enter('ben') // messages arrive where somebody signed in last
  await openChat(anna, 'Adler')
  // Random bytes have no repeats, so a piece that is lost or swapped changes the digest.
  const scan = randomBytes(3_000_001)
  await write(anna, 'The scan ', { name: 'scan.txt', buffer: scan })
  await anna.getByRole('button', { name: 'Send' }).click()

  // The space typed behind "scan" keeps it apart from the file and is gone from the text that is
  // read back.
  const message = { text: 'The scan', isRead: false, files: { 'scan.txt': inside.digest(scan) } }
  await expect.poll(() => readMessages(ben, 'anna'), { timeout: 30_000 }).toEqual([message])
  await expect.poll(() => readMessages(other, 'anna'), { timeout: 30_000 }).toEqual([message])
  const chat = ben.getByRole('listitem').filter({ hasText: 'Lindner, Anna' })
  // The 1 at the end is the count of unread messages, in keeping with isRead being false.
  await expect.poll(() => chat.innerText()).toMatch(/Message with files\n1$/)
})

test('a double press sends once, and to the one whose chat was open', async () => {
  const [anna, clara] = [await enter('anna'), await enter('clara')]
  await openChat(anna, 'Moreau')
  await write(anna, 'For you only', { name: 'letter.txt', buffer: Buffer.from('letter') })
  // Turns to Ben's chat right after the presses, while the message may still be on its way, so the
  // receiver must be settled at the first press.
  await inside.pressTwiceAndLeave(anna, anna.getByRole('button', { name: 'Send' }), app.idOf('ben'))
  const message = { text: 'For you only', isRead: false, files: { 'letter.txt': inside.digest('letter') } }
  await expect.poll(() => readMessages(clara, 'anna'), { timeout: 30_000 }).toEqual([message])
  // Clara could have one message although Anna sent two, so the sender's own list is counted as
  // well.
  expect(await still(anna, () => readMessages(anna, 'clara'))).toHaveLength(1)
  expect(await still(anna, () => readMessages(anna, 'ben'))).toEqual([])
})

test('a file for which there is no room waits, both people read why, and it comes once there is', async () => {
  const anna = await enter('anna')
  // Room for 2,000,000 against a file of 5,000,000 bytes: the text would fit, the file can't.
  const { page: ben, setRoom } = await app.openSmall(2_000_000)
  await app.signIn(ben, 'ben')
  await inside.waitUntilOnline(ben)
  app.expectError(/could not be taken/)
  await openChat(anna, 'Adler')
  const scan = randomBytes(5_000_000)
  await write(anna, 'The scan ', { name: 'scan.txt', buffer: scan })
  await anna.getByRole('button', { name: 'Send' }).click()

  await ben.getByText(/disk is full\. A message or file from .*Anna.* is waiting/).waitFor()
  await anna.getByRole('button', { name: 'Menu' }).click()
  await anna.getByRole('button', { name: 'Jobs' }).click()
  const panel = anna.getByRole('region', { name: 'Jobs' })
  await panel.getByText('Device full').waitFor()
  // Opens the entry of the receiver, in which the button to try again is found.
  await panel.getByText('Adler, Ben').click()

  // Room has to be there before the new attempt, which would otherwise be turned down like the
  // first. The receiver must end up with exactly one message, complete with its file.
  await setRoom()
  await panel.getByRole('button', { name: 'Try now' }).click()
  const message = { text: 'The scan', isRead: false, files: { 'scan.txt': inside.digest(scan) } }
  await expect.poll(() => readMessages(ben, 'anna'), { timeout: 30_000 }).toEqual([message])
})
