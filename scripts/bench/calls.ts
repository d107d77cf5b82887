/*
 * Measures two things about calls between signed-in pages of a test app: how long it takes from
 * accepting until both sides see a picture, and how many bytes of video still come when a tile is
 * scrolled out of view. For the first, each round makes one call in the app and one over a bare
 * peer connection between the same pages, and the result is the ratio of the two. The bare phone
 * is a script put into each page at sign-in; its signals travel from page to page through a
 * function that Playwright exposes.
 */
import type { Page } from 'playwright-core'
import * as inside from '../../e2e/app-inside.ts'
import type { Measurements } from '../bench.ts'
import { buildApp } from '../build.ts'
import { median } from '../median.ts'
import { closePrompt } from '../sign-in.ts'
import { DEMO_PASSWORD, startTestApp, type TestApp } from '../test-app.ts'

/**
 * Counted rounds; one more is run before them.
 */
const ROUNDS = 9

/** One side of a call without the app around it; the page hands its signals to the other one's. */
type BarePhone = {
  /**
   * Queues the signal behind earlier ones, so a candidate isn't added before the description that
   * came ahead of it has been set.
   */
  hear(signal: RTCSessionDescriptionInit | RTCIceCandidateInit): void
  /**
   * Must be done on both sides before either accepts, as it makes the connection and the queue
   * that hear relies on.
   */
  prepare(isCaller: boolean): Promise<void>
  accept(): Promise<void>
  /**
   * Set by prepare. Resolves with the time of the first video frame, counted from the epoch and
   * not from the page's load.
   */
  firstPicture: Promise<number>
  /**
   * Exists only once a video track has arrived, so wait for firstPicture before calling it.
   */
  end(): void
}

declare global {
  var barePhone: BarePhone
  var signal: (signal: unknown) => void
}

/** Runs in the page. The tracks come 300 ms after the channel has opened, as in the app. */
const BARE_PHONE = `{
  const now = () => performance.timeOrigin + performance.now()
  const open = () => navigator.mediaDevices.getUserMedia({ audio: true, video: { width: 1280, height: 720, frameRate: 15 } })
  let connection, stream, steps
  const take = async signal => {
    if (!signal.type) return connection.addIceCandidate(signal)
    if (signal.type === 'offer') connection.ondatachannel = ({ channel }) => void putTracksOn(channel)
    await connection.setRemoteDescription(signal)
    if (signal.type !== 'offer') return
    for (const item of connection.getTransceivers()) item.direction = 'sendrecv'
    await describe()
  }
  const putTracksOn = async channel => {
    if (channel.readyState !== 'open') await new Promise(resolve => (channel.onopen = resolve))
    await new Promise(resolve => setTimeout(resolve, 300))
    for (const track of (await stream).getTracks())
      connection.getTransceivers().find(item => item.receiver.track.kind === track.kind).sender.replaceTrack(track)
  }
  const describe = async () => {
    await connection.setLocalDescription()
    signal(connection.localDescription.toJSON())
  }
  globalThis.barePhone = {
    hear: signal => void (steps = steps.then(() => take(signal))),
    async prepare(isCaller) {
      connection = new RTCPeerConnection()
      steps = Promise.resolve()
      connection.onicecandidate = ({ candidate }) => candidate && signal(candidate.toJSON())
      this.firstPicture = new Promise(resolve => {
        connection.ontrack = ({ track }) => {
          if (track.kind !== 'video') return
          const video = Object.assign(document.createElement('video'), { muted: true, autoplay: true })
          video.srcObject = new MediaStream([track])
          video.requestVideoFrameCallback(() => resolve(now()))
          document.body.append(video)
          this.end = () => {
            video.remove()
            connection.close()
            void stream.then(opened => opened.getTracks().forEach(track => track.stop()))
          }
        }
      })
      if (isCaller) await (stream = open())
    },
    /** By the one who is called: opens the devices and makes the link. */
    async accept() {
      stream = open()
      for (const kind of ['audio', 'video']) connection.addTransceiver(kind)
      void putTracksOn(connection.createDataChannel('main'))
      await describe()
    },
  }
}`

async function signIn({ browser, server }: TestApp, index: number): Promise<Page> {
  // A context of its own gives each account separate storage, so several can be signed in within
  // one browser.
  const context = await browser.newContext({
    baseURL: server.url,
    locale: 'en-US',
    viewport: { width: 1440, height: 900 },
  })
  const page = await context.newPage()
  await page.goto('/')
  await page.evaluate(() => localStorage.setItem('SkipIntro', '1'))
  // The test server hands out a captcha token here, which the sign-in below needs.
  const answer = await fetch(`${server.url}/_control/captcha-token`, { method: 'POST', body: '{}' })
  const { token } = (await answer.json()) as { token: string }
  await inside.signIn(page, server.demoAccounts[index].username, DEMO_PASSWORD, token)
  await closePrompt(page)
  await inside.waitUntilOnline(page)
  await inside.chooseDevices(page)
  await inside.ignoreOverload(page)
  // Lives in the page as a global, so it has to come after the navigation; a reload would drop it.
  await page.evaluate(BARE_PHONE)
  return page
}

/** Milliseconds from "accept" until both see the other's first picture. */
async function measureCall(caller: Page, callee: Page): Promise<number> {
  await inside.callAtOnce([caller])
  // The clock must not start before the call rings and the caller's camera is running, or their
  // delays would count as connecting.
  await Promise.all([inside.waitForRing(callee), inside.waitForOwnPicture(caller)])
  // Begun before the call is taken, so the wait is already in place when a picture comes.
  const pictures = [caller, callee].map(page => inside.waitForPicture(page))
  const start = await inside.takeCall(callee, true)
  // The later picture decides: accepted at 1000, with pictures at 1400 and 1650, the call took 650
  // ms.
  const ms = Math.max(...(await Promise.all(pictures))) - start
  await inside.hangUp(caller)
  // The next call may begin only when this one is over on the other side too.
  await inside.waitForSilence(callee)
  return ms
}

async function measureBare(caller: Page, callee: Page): Promise<number> {
  // The caller opens its camera and microphone here, outside the measured time, just as in the
  // app's call. The other side opens its own in accept, and that does count.
  await Promise.all([caller.evaluate(() => barePhone.prepare(true)), callee.evaluate(() => barePhone.prepare(false))])
  const start = await callee.evaluate(() => {
    // performance.now() alone counts from each page's own load. With timeOrigin added, times from
    // the two pages can be subtracted from each other.
    const start = performance.timeOrigin + performance.now()
    // Not awaited, so the start is returned without waiting for the devices to open.
    void barePhone.accept()
    return start
  })
  const pictures = await Promise.all([caller, callee].map(page => page.evaluate(() => barePhone.firstPicture)))
  await Promise.all([caller, callee].map(page => page.evaluate(() => barePhone.end())))
  return Math.max(...pictures) - start
}

async function measureRounds() {
  await buildApp()
  const app = await startTestApp()
  try {
    const pages = [await signIn(app, 0), await signIn(app, 1)]
    for (const [i, page] of pages.entries()) {
      // Hands what one page signals to the other: 1 - i turns 0 into 1 and 1 into 0. This works
      // for exactly two pages.
      await page.exposeFunction('signal', (signal: RTCIceCandidateInit) =>
        pages[1 - i].evaluate(signal => barePhone.hear(signal), signal),
      )
    }
    await inside.openChat(pages[0], app.server.demoAccounts[1].id)
    const rounds: { app: number; bare: number }[] = []
    // Runs ten rounds, of which nine count. The app's call ends before the bare one begins, so
    // they never compete for the machine.
    for (let round = 0; round <= ROUNDS; round++)
      rounds.push({ app: await measureCall(pages[0], pages[1]), bare: await measureBare(pages[0], pages[1]) })
    return rounds.slice(1) // the first one warms up
  } finally {
    await app.close()
  }
}

/** Long enough that a picture has reached its best quality. */
const SETTLED_MS = 8000
const COUNTED_MS = 5000

/** How many bytes of pictures come within some seconds. */
async function countPictureBytes(page: Page): Promise<number> {
  // The browser's counters run from the start of a connection, so one reading says little. Two
  // readings of 120,000 and 620,000 bytes mean that 500,000 came in between.
  const read = () =>
    page.evaluate(async () => {
      const [call] = root!.sessionsStore.cActiveSession!.callManagerStore.cCallsList
      // There is one peer connection for each other participant; their incoming video is added up,
      // and sound is left out.
      const reports = await Promise.all(
        call.oParticipants.map(({ connection }) => connection.peerConnection!.getStats()),
      )
      return reports
        .flatMap(report => [...(report.values() as Iterable<Record<string, unknown>>)])
        .filter(({ type, kind }) => type === 'inbound-rtp' && kind === 'video')
        .reduce((sum, { bytesReceived }) => sum + Number(bytesReceived), 0)
    })
  const before = await read()
  await page.waitForTimeout(COUNTED_MS)
  return (await read()) - before
}

async function measureHiddenTile() {
  await buildApp()
  const app = await startTestApp()
  try {
    const pages = [await signIn(app, 0), await signIn(app, 1), await signIn(app, 2)]
    const [page, ...others] = pages
    await page.setViewportSize({ width: 300, height: 240 }) // room for nearly two of three tiles
    await inside.openChat(page, app.server.demoAccounts[1].id)
    await inside.callAtOnce([page])
    // Brings the third person into the call that is already ringing the second.
    await page.evaluate(
      id => root!.sessionsStore.cActiveSession!.callManagerStore.cCallsList[0].inviteParticipants([id]),
      app.server.demoAccounts[2].id,
    )
    for (const other of others) {
      await inside.waitForRing(other)
      await inside.takeCall(other, true)
    }
    const tiles = page.getByRole('group', { name: 'People in the call' })
    // The third video shows that all three people have their tile; attached is enough, as the
    // window is too small to show them all.
    await tiles.locator('video').nth(2).waitFor({ state: 'attached' })
    // Quality climbs during the first seconds of a call, and counting then would make the basis
    // too low.
    await page.waitForTimeout(SETTLED_MS)
    const both = await countPictureBytes(page)
    // Scrolling to the last tile moves another one out of the small window. The wait that follows
    // gives the streams time to adapt.
    await tiles.getByRole('figure').last().scrollIntoViewIfNeeded()
    await page.waitForTimeout(SETTLED_MS)
    // 600,000 bytes after scrolling against 1,000,000 before it give 60.
    return { value: ((await countPictureBytes(page)) / both) * 100, unit: '% of the bytes' }
  } finally {
    await app.close()
  }
}

export default {
  /** What still comes once one of two others has been scrolled away. */
  'call-hidden-tile': measureHiddenTile,
  /** From "accept" to the first picture on both sides, against a bare peer connection with the same devices. */
  'call-connect': async () => ({
    value: median((await measureRounds()).map(({ app, bare }) => app / bare)),
    unit: 'times a bare connection',
  }),
} satisfies Measurements
