/*
 * Drives calls between signed-in pages into races and failures: both calling at once, two devices
 * answering at once, slow devices, a closed window, a lost network, a restarted back end and a
 * lost relay. The phone helpers bring the pages into a call, a fault is set off, and then page
 * texts, device counts or the call lists are polled until they show the expected end. Functions
 * that undo a fault or a changed setting are called once the checks are done.
 */
import type { Page } from 'playwright-core'
import { expect, test, vi } from 'vitest'
import { findRelay, startRelay } from '../scripts/relay.ts'
import * as inside from './app-inside.ts'
import { expectTalk, press, pressOnOwnTile, RUNNING, SOON, createPhone } from './call-page.ts'
import { setUpApp } from './harness.ts'
import { allowOnlyRelay } from './relayed-page.ts'
import { openTools } from './used-pages.ts'
import { countOpen, holdDevices, releaseDevices, watchDevices } from './watched-devices.ts'

const app = setUpApp()
const phone = createPhone(app)

/** What browsers say without a network. */
const NO_NETWORK = /ERR_INTERNET_DISCONNECTED|WebSocket/

/**
 * Lies between 29000 and 29999: process 41234 gets 29234. Two processes whose numbers differ by a
 * multiple of 1000 get the same port.
 */
const RELAY_PORT = 29_000 + (process.pid % 1000) // another checkout may be tested at the same time

/** Takes a page's network away, by tools that leave it as it was for the next test. Answers what brings it back. */
async function cutOff(page: Page) {
  // One tools session serves both directions, since the returned function closes over it. Latency
  // 0 and throughput -1 put no limit on speed, so the two calls differ in offline alone.
  const tools = await openTools(page)
  const setOffline = (offline: boolean) =>
    tools.send('Network.emulateNetworkConditions', {
      offline,
      latency: 0,
      downloadThroughput: -1,
      uploadThroughput: -1,
    })
  await setOffline(true)
  return () => setOffline(false)
}

test('two people who call one another at the same moment talk, in one call', async () => {
  const pages = await Promise.all([phone.signIn('anna'), phone.signIn('ben')])
  await inside.openChat(pages[0], app.idOf('ben'))
  await inside.openChat(pages[1], app.idOf('anna'))
  await inside.callAtOnce(pages)
  await expectTalk(...pages)
  await press(pages[0], 'Hang up')
  // Index 0 pairs Anna's page with Ben's chat, index 1 the reverse. toMatchObject also compares
  // the length of an array, so a single entry per chat proves that two crossing calls became one.
  for (const [i, other] of ['ben', 'anna'].entries()) {
    await expect.poll(() => inside.readCalls(pages[i])).toEqual([])
    await expect.poll(() => inside.readNotedCalls(pages[i], app.idOf(other))).toMatchObject([{ hasTalked: true }])
  }
})

test('taken on two devices at the same moment, a call runs on one of them', async () => {
  const [anna, ...bens] = await Promise.all([phone.signIn('anna'), phone.signIn('ben'), phone.signIn('ben')])
  await phone.call(anna, 'ben')
  for (const page of bens) await page.getByRole('dialog').getByText('Lindner, Anna').waitFor()
  await Promise.all(bens.map(page => inside.takeCall(page)))
  await expect.poll(() => inside.readCalls(anna), SOON).toEqual(RUNNING)
  // The lists are joined because either device may win. One running entry in the joined list means
  // that one device has the call and the other has none.
  const readBoth = async () => (await Promise.all(bens.map(inside.readCalls))).flat()
  await expect.poll(readBoth, SOON).toEqual(RUNNING)
})

test('off is off: a microphone that is still opening, and a camera that opens after the call', async () => {
  const [anna, ben] = await Promise.all([phone.signIn('anna'), phone.signIn('ben')])
  await watchDevices(anna)
  await holdDevices(anna)
  await phone.call(anna, 'ben')
  await press(ben, 'With video')
  await expect.poll(() => countOpen(anna)).toBe(2)
  // The microphone is turned off while its opening is still held back. After the release one
  // device remains open, the camera, so Ben gets pictures while the sound stays at exactly 0.
  await pressOnOwnTile(anna, 'Turn off the microphone')
  await releaseDevices(anna)
  await expect.poll(() => countOpen(anna)).toBe(1)
  await expect.poll(async () => (await inside.readReceived(ben)).pictures, SOON).toBeGreaterThan(5)
  await expect.poll(async () => (await inside.readReceived(ben)).sound).toBe(0)

  await pressOnOwnTile(anna, 'Turn on the microphone')
  await expectTalk(ben)
  await pressOnOwnTile(anna, 'Turn off the microphone')
  await expect.poll(() => countOpen(anna)).toBe(1)
  // Measures how much sound is added while more than 30 further pictures arrive. The pictures show
  // that the link still runs, so silence cannot come from a stalled call. Polling repeats the
  // measurement, so a first round with a remainder of earlier sound, say 0.2, does not fail the
  // test.
  const hearOn = async () => {
    const { sound, pictures } = await inside.readReceived(ben)
    await vi.waitFor(async () => expect((await inside.readReceived(ben)).pictures).toBeGreaterThan(pictures + 30))
    return (await inside.readReceived(ben)).sound - sound
  }
  await expect.poll(hearOn).toBeLessThan(0.001) // what was said before may still be on its way

  await pressOnOwnTile(anna, 'Turn off the camera')
  await holdDevices(anna)
  await pressOnOwnTile(anna, 'Turn on the camera')
  await expect.poll(() => countOpen(anna)).toBe(1)
  await press(anna, 'Hang up')
  // Released after the hang-up, the camera opens when no call wants it any more, and has to be
  // closed again.
  await releaseDevices(anna)
  await expect.poll(() => countOpen(anna)).toBe(0)
})

test('a window that is closed has hung up, also while it rings', async () => {
  const [anna, ben] = await Promise.all([phone.signIn('anna'), phone.signIn('ben')])
  await phone.call(anna, 'ben')
  await ben.getByRole('dialog').getByText('Lindner, Anna').waitFor()
  await anna.close()
  await ben.getByRole('dialog').waitFor({ state: 'hidden' })
  await expect.poll(() => inside.readNotedCalls(ben, app.idOf('anna'))).toMatchObject([{ hasTalked: false }])
})

test('a connection that stays away ends the call on both sides, and both read why', async () => {
  app.expectError(NO_NETWORK)
  const [anna, ben] = await Promise.all([phone.signIn('anna'), phone.signIn('ben')])
  const ends = await Promise.all([anna, ben].map(page => inside.setReconnectionTime(page, 1000)))
  await phone.connect(anna, ben, 'ben')
  const reconnect = await cutOff(ben)
  await anna.getByText('The connection to Adler, Ben is lost. The call with them has ended.').waitFor()
  await ben.getByText('The call has ended because this device lost its connection.').waitFor()
  for (const page of [anna, ben]) await expect.poll(() => inside.readCalls(page)).toEqual([])
  await expect.poll(() => inside.readNotedCalls(ben, app.idOf('anna'))).toMatchObject([{ hasTalked: true }])
  for (const end of [reconnect, ...ends]) await end()
})

test('a back end that starts anew knows no call: it ends on both sides', async () => {
  app.expectError(/WebSocket|Failed to load resource|ERR_/)
  const pages = await Promise.all([phone.signIn('anna'), phone.signIn('ben')])
  await phone.connect(pages[0], pages[1], 'ben')
  const ends = await Promise.all(pages.map(inside.hurryReconnection))
  await app.restartServer()
  for (const page of pages) {
    // Both pages lose the server here, so both read the text about their own device. When just
    // Ben's network is cut, Anna reads that the connection to him is lost.
    await page.getByText('The call has ended because this device lost its connection.').waitFor()
    await expect.poll(() => inside.readCalls(page)).toEqual([])
  }
  for (const end of ends) await end()
})

test.skipIf(!findRelay())('people talk over the relay, and again after it and a network were gone', async () => {
  app.expectError(NO_NETWORK)
  let relay = await startRelay(RELAY_PORT, app.turnSecret)
  try {
    const [anna, ben] = await Promise.all([phone.signIn('anna'), phone.signIn('ben')])
    for (const page of [anna, ben]) await allowOnlyRelay(page, RELAY_PORT)
    await phone.connect(anna, ben, 'ben')
    for (const page of [anna, ben]) await expect.poll(() => inside.readCallRoad(page)).toBe('Turn')

    const reconnect = await cutOff(ben)
    await relay.stop()
    await anna.getByText('Connection lost, trying again').waitFor({ timeout: 60_000 })
    // The port and the secret are the same as before, because the pages were limited to this port
    // and have to find the new relay there.
    relay = await startRelay(RELAY_PORT, app.turnSecret)
    const end = await inside.hurryReconnection(ben)
    await reconnect()
    await expectTalk(anna, ben)
    await end()
  } finally {
    await relay.stop()
  }
})
