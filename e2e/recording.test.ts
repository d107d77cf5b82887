/*
 * Drives the app in a browser through the device settings and the recorder, which puts photos,
 * films and voice messages into a message draft. Before each test the shared `page` is entered
 * anew as anna and `watchDevices` is set up on it, so that `countOpen` can tell later how many
 * devices are in use. The helpers read that shared `page` when they are called, so they serve
 * whichever test is running. The usual path is `openComposer`, `openRecorder`, `waitForSecond`,
 * some way of ending, and then `readDraft`. A count of 0 at the end shows that the camera and the
 * microphone were let go.
 */
import type { Locator, Page } from 'playwright-core'
import { beforeEach, expect, test } from 'vitest'
import * as inside from './app-inside.ts'
import { setUpApp } from './harness.ts'
import { getField } from './message-field.ts'
import { countOpen, holdDevices, releaseDevices, unplug, waitUntilRecorded, watchDevices } from './watched-devices.ts'
import { still } from './waiting.ts'

const app = setUpApp()
let page: Page

beforeEach(async () => {
  page = await app.enter('anna')
  await watchDevices(page)
})

async function openSettings() {
  await page.getByRole('button', { name: 'Menu' }).click()
  await page.getByRole('button', { name: 'Audio and video' }).click()
  return page.getByRole('region', { name: 'Audio and video' })
}

test('the settings show the camera and the microphone as they are, and let go of both', async () => {
  const settings = await openSettings()
  await settings.getByText('1280 x 720').waitFor()
  // The meter must rise above 0 and then fall back to it, so one that is stuck at either value
  // fails.
  const level = async () => Number(await settings.getByRole('meter').getAttribute('aria-valuenow'))
  await expect.poll(level).toBeGreaterThan(0) // the test microphone beeps once a second
  await expect.poll(level).toBe(0)
  await expect.poll(() => countOpen(page)).toBe(2)

  await settings.getByRole('combobox', { name: 'Resolution' }).click()
  await page.getByRole('option', { name: 'Low' }).click()
  await settings.getByText('640 x 360').waitFor()
  // Another resolution must not leave the former camera running beside the new one: that would
  // show as a count above 2.
  await expect.poll(() => countOpen(page)).toBe(2)
  await settings.getByRole('button', { name: 'Close' }).click()
  await expect.poll(() => countOpen(page)).toBe(0)
})

test('a camera that opens after its page was closed goes off at once', async () => {
  // The order makes the race. The devices are held before the settings ask for them, the settings
  // close in between, and only then are the devices released. Released before the closing, they
  // would merely repeat the ordinary close of the test above.
  await holdDevices(page)
  const settings = await openSettings()
  await expect.poll(() => countOpen(page)).toBe(2)
  await settings.getByRole('button', { name: 'Close' }).click()
  await releaseDevices(page)
  await expect.poll(() => countOpen(page)).toBe(0)
})

const openComposer = () => page.getByRole('banner').getByRole('button', { name: 'anna' }).click()

/** Opens the recorder from the message's tools, and waits until the devices are there. */
async function openRecorder(name: string) {
  await page.getByRole('button', { name }).click()
  const recorder = page.getByRole('dialog', { name })
  // The button that takes the photo is named like its dialog, while the other two recorders have
  // one named "Record". Without `exact` the name would match as a part of longer names too.
  await recorder.getByRole('button', { name: name === 'Take a photo' ? name : 'Record', exact: true }).waitFor()
  return recorder
}

/** Tells how many seconds have passed since. */
function startWatch() {
  // This clock only runs forward, so a change of the system time cannot distort a measured length.
  const start = performance.now()
  return () => (performance.now() - start) / 1000
}

const readClock = async (recorder: Locator) => recorder.getByRole('timer').textContent()

/** So much is recorded. */
async function waitForSecond(recorder: Locator, second = 1) {
  // The last two characters are the seconds: "00:01" gives 1. After a full minute they start at 0
  // again, so this suits short recordings only.
  await expect.poll(async () => Number((await readClock(recorder))!.slice(-2))).toBeGreaterThanOrEqual(second)
  // Callers pause, end or unplug right after this, so it is not enough that the clock shows the
  // second.
  await waitUntilRecorded(page)
}

/** The files in the draft, as a browser reads them. */
const readDraft = async () => {
  const tiles = getField(page).locator('[data-attachment]')
  // The results keep the order of the tiles, whichever file loads first, so callers may pick them
  // by position.
  return Promise.all(
    (await tiles.all()).map(async tile => {
      // Only two strings leave the tile. The file itself is then loaded through its address in the
      // main frame of the page.
      const [attachment, url] = await tile.evaluate(({ dataset }) => [dataset.attachment!, dataset.url!])
      const facts = await page.evaluate(
        async ([kind, src]) => {
          const isPicture = kind === 'Image'
          // Sound is loaded into a video element too, which yields its duration and a size of 0 x
          // 0.
          const element = isPicture ? new Image() : document.createElement('video')
          // One handler stands under both names because pictures report `load` and videos
          // `loadedmetadata`. It is set before `src` so that no event is missed. A file that
          // cannot be read fires neither, and the test then runs into its time limit.
          const loaded = new Promise(resolve => (element.onload = element.onloadedmetadata = resolve))
          element.src = src
          await loaded
          if (element instanceof HTMLImageElement) return [element.naturalWidth, element.naturalHeight, 0]
          return [element.videoWidth, element.videoHeight, element.duration]
        },
        [attachment, url],
      )
      return { attachment, size: `${facts[0]} x ${facts[1]}`, seconds: facts[2] }
    }),
  )
}

test('a photo, a film with a pause and a voice message go into the message, and tell how long they are', async () => {
  await openComposer()
  const camera = await openRecorder('Take a photo')
  await camera.getByRole('button', { name: 'Take a photo' }).click()
  await expect.poll(() => readDraft()).toEqual([{ attachment: 'Image', size: '1280 x 720', seconds: 0 }])

  const film = await openRecorder('Record a video')
  // The watch starts before the click and is read after the end, so it can only overestimate the
  // length of the film.
  const sincePress = startWatch()
  await film.getByRole('button', { name: 'Record', exact: true }).click()
  await waitForSecond(film)
  await film.getByRole('button', { name: 'Pause' }).click()
  await film.getByRole('button', { name: 'Go on' }).waitFor()
  // The clock may still move on for a moment after the pause, so the text to compare with is taken
  // once it has settled.
  const shown = await still(page, () => readClock(film))
  await new Promise(resolve => setTimeout(resolve, 1500)) // the pause that is not to be recorded
  await expect.poll(() => readClock(film)).toBe(shown)
  await film.getByRole('button', { name: 'Go on' }).click()
  await film.getByRole('button', { name: 'End and insert' }).click()
  const filmed = sincePress() - 3 // the countdown and the pause
  await expect.poll(async () => (await readDraft()).length).toBe(2)

  // Held, it records until it is released.
  const voice = await openRecorder('Record a voice message')
  // `page.mouse` presses wherever the pointer is, so the pointer has to be brought onto the button
  // first.
  await voice.getByRole('button', { name: 'Record', exact: true }).hover()
  const sinceHold = startWatch()
  await page.mouse.down()
  await waitForSecond(voice)
  await page.mouse.up()
  const spoken = sinceHold()
  // Nothing is clicked to insert the voice message: letting go of the button ends it and puts it
  // into the draft.
  await expect.poll(async () => (await readDraft()).length).toBe(3)
  const [, second, third] = await still(page, readDraft)
  expect(second).toMatchObject({ attachment: 'Video', size: '1280 x 720' })
  expect(third).toMatchObject({ attachment: 'Audio', size: '0 x 0' })
  // The upper bound shows that the pause was left out. If 6 seconds pass from the press to the
  // end, `filmed` is 3 and the film must stay below 3.5 seconds.
  for (const [seconds, most] of [
    [second.seconds, filmed],
    [third.seconds, spoken],
  ]) {
    expect(seconds).toBeGreaterThan(0.9)
    expect(seconds).toBeLessThan(most + 0.5)
  }
  await expect.poll(() => countOpen(page)).toBe(0)

  // The photo has no length, hence the empty text. A film of 2.7 seconds is expected as "00:02";
  // the fixed 0 before the digit holds for lengths below ten seconds.
  const lengths = ['', ...[second, third].map(({ seconds }) => `00:0${Math.floor(seconds)}`)]
  await expect.poll(() => getField(page).locator('[data-attachment]').allInnerTexts()).toEqual(lengths)
  await page.getByRole('button', { name: 'Send' }).click()
  const sent = page.getByRole('article').first().locator('.quorlFilePreview')
  await expect.poll(() => sent.allInnerTexts()).toEqual(lengths)
})

test('what was recorded before the camera was pulled out stands in the message', async () => {
  await openComposer()
  const recorder = await openRecorder('Record a video')
  await recorder.getByRole('button', { name: 'Record', exact: true }).click()
  await waitForSecond(recorder)
  // Only the camera is pulled out, and nobody presses "End and insert". The loss alone must end
  // the film, attach it and let go of the microphone as well.
  await unplug(page, 'video')
  await page.getByText('The camera or microphone was disconnected.').waitFor()
  await expect.poll(async () => (await readDraft()).map(({ attachment }) => attachment)).toEqual(['Video'])
  await expect.poll(() => countOpen(page)).toBe(0)
})

test('only a confirmed question throws a recording away', async () => {
  await openComposer()
  const recorder = await openRecorder('Record a voice message')
  // Started with the Enter key, the recording goes on without anything being held down, unlike
  // with the mouse button in the test above.
  await recorder.getByRole('button', { name: 'Record', exact: true }).press('Enter')
  await waitForSecond(recorder)
  const question = page.getByRole('dialog', { name: 'Discard this recording?' })
  await page.keyboard.press('Escape')
  await question.getByRole('button', { name: 'Cancel' }).click()
  // Cancel must leave the recording running, so its clock has to get as far as 2.
  await waitForSecond(recorder, 2)
  await recorder.getByRole('button', { name: 'Close' }).click()
  await question.getByRole('button', { name: 'OK' }).click()
  await recorder.waitFor({ state: 'hidden' })
  await expect.poll(() => countOpen(page)).toBe(0)
  // An empty draft proves nothing at first glance, as a file might still be on its way; hence the
  // wait until it stays the same.
  expect(await still(page, readDraft)).toEqual([])
})

test('a recording stays with its message when another account comes to the front', async () => {
  await openComposer()
  await inside.openSignIn(page)
  await app.openSession(page, 'ben')
  // The active user comes first in this list, and ben has just signed in.
  const [ben, anna] = await inside.readUsers(page)
  await inside.activate(page, anna)
  const recorder = await openRecorder('Record a voice message')
  await recorder.getByRole('button', { name: 'Record', exact: true }).press('Enter')
  await waitForSecond(recorder)
  // Changing the account ends the recording and closes the microphone, with no question asked. The
  // file must turn up in anna's draft once she is back.
  await inside.activate(page, ben)
  await expect.poll(() => countOpen(page)).toBe(0)
  await inside.activate(page, anna)
  await expect.poll(async () => (await readDraft()).map(({ attachment }) => attachment)).toEqual(['Audio'])
  expect(await still(page, () => recorder.isVisible())).toBe(false)
  // Of a field that was left before it was ready, nothing stays in the page.
  await expect.poll(() => page.locator('.tox-hugerte-aux').count()).toBe(1)
})

test('devices chosen for one photo leave the others alone, and a cancelled choice is none', async () => {
  await openComposer()
  const recorder = await openRecorder('Take a photo')
  // Returns the resolution shown before the choice, which tells the caller what the previous
  // choice has left behind.
  const choose = async (resolution: string, answer: string) => {
    await recorder.getByRole('button', { name: 'Audio and video' }).click()
    const devices = page.getByRole('dialog', { name: 'Audio and video' })
    const before = await still(page, () => devices.getByText(/^\d+ x \d+$/).textContent())
    await devices.getByRole('combobox', { name: 'Resolution' }).click()
    await page.getByRole('option', { name: resolution }).click()
    await devices.getByText('640 x 360').waitFor()
    await devices.getByRole('button', { name: answer }).click()
    return before
  }
  // The second call finds 1280 x 720 again, so the cancelled "Low" was dropped. After the photo a
  // new recorder starts at 1280 x 720 too, so the confirmed one held for that photo only.
  expect(await choose('Low', 'Cancel')).toBe('1280 x 720')
  expect(await choose('Low', 'OK')).toBe('1280 x 720')
  await recorder.getByRole('button', { name: 'Take a photo' }).click()
  await expect.poll(async () => (await readDraft()).map(({ size }) => size)).toEqual(['640 x 360'])
  await openRecorder('Take a photo')
  expect(await choose('Low', 'Cancel')).toBe('1280 x 720')
})

test('a recording for which there is no room is saved among the downloads', async () => {
  await openComposer()
  app.expectError(/could not be attached/)
  const recorder = await openRecorder('Record a voice message')
  await recorder.getByRole('button', { name: 'Record', exact: true }).press('Enter')
  await waitForSecond(recorder)
  // A handle keeps the original getter and `put` inside the page, since functions cannot be passed
  // out to the test. They are put back through it at the end.
  const room = await page.evaluateHandle(() => {
    // Short ones wait for the sending in memory: this one counts as some minutes long.
    const size = Object.getOwnPropertyDescriptor(Blob.prototype, 'size')!
    const { put } = IDBObjectStore.prototype
    // Other blobs go through the original getter. Reading `blob.size` here would call the
    // replacement again without end.
    const readSize = (blob: Blob): number => (blob.type.startsWith('audio/') ? 3_000_000 : size.get!.call(blob))
    Object.defineProperty(Blob.prototype, 'size', {
      get: function size(this: Blob) {
        return readSize(this)
      },
    })
    IDBObjectStore.prototype.put = () => {
      throw new DOMException('No room', 'QuotaExceededError')
    }
    return { size, put }
  })
  // The wait begins before the click, so that a quick download is not missed.
  const saved = page.waitForEvent('download')
  await recorder.getByRole('button', { name: 'End and insert' }).click()
  expect((await saved).suggestedFilename()).toMatch(/^quorl-file-\w+\.weba$/)
  await page.getByText('Your recording does not fit into the message.').waitFor()
  await room.evaluate(({ size, put }) => {
    Object.defineProperty(Blob.prototype, 'size', size)
    IDBObjectStore.prototype.put = put
  })
})

/** The colour at the middle of the newest picture in the draft. */
const readColour = () =>
  getField(page)
    .locator('[data-attachment]')
    .last()
    .evaluate(async ({ dataset }) => {
      const image = new Image()
      image.src = dataset.url!
      await image.decode()
      const context = document.createElement('canvas').getContext('2d')!
      // Shifted by half its size, the picture has its middle on the canvas pixel at 0, 0: one of
      // 1280 x 720 is drawn at -640, -360.
      context.drawImage(image, -image.width / 2, -image.height / 2)
      // Steps of 32 absorb small losses of compression: everything from 240 to 255 becomes 8, and
      // up to 15 becomes 0. The purple of the wall, 255, 0, 255 and opaque, thus reads 8, 0, 8, 8.
      return [...context.getImageData(0, 0, 1, 1).data].map(value => Math.round(value / 32))
    })

test('what somebody brings as a background stands in their photo, and leaves them blurred when it goes', async () => {
  // Where the machine is slow to find people in the picture, the app says so.
  const notice = page.getByRole('dialog', { name: 'You cannot be told from the room right now' })
  // The notice may come at any step or not at all, so a handler closes it whenever it gets in the
  // way.
  await page.addLocatorHandler(notice, () => notice.getByRole('button', { name: 'OK' }).click())
  await openComposer()
  const camera = await openRecorder('Take a photo')
  await camera.getByRole('button', { name: 'Audio and video' }).click()
  const settings = page.getByRole('dialog', { name: 'Audio and video' })
  const chooser = page.waitForEvent('filechooser')
  await settings.getByRole('button', { name: 'Upload a picture or a video' }).click()
  const purple =
    '<svg xmlns="http://www.w3.org/2000/svg" width="64" height="36"><rect width="64" height="36" fill="#f0f"/></svg>'
  await (await chooser).setFiles({ name: 'wall.svg', mimeType: 'image/svg+xml', buffer: Buffer.from(purple) })
  await settings.getByRole('button', { name: 'Picture 7', pressed: true }).waitFor()
  await settings.getByRole('button', { name: 'OK' }).click()

  // The test camera shows nobody: all of it is background.
  await camera.getByRole('button', { name: 'Take a photo' }).click()
  await expect.poll(async () => (await readDraft()).length).toBe(1)
  await expect.poll(readColour).toEqual([8, 0, 8, 8])
  await expect.poll(() => countOpen(page)).toBe(0)

  await (await openRecorder('Take a photo')).getByRole('button', { name: 'Audio and video' }).click()
  // `exact` is needed because the button "Delete: Picture 7" contains this name as well.
  await settings.getByRole('button', { name: 'Picture 7', exact: true }).click()
  await settings.getByRole('button', { name: 'Delete: Picture 7' }).click()
  await settings.getByRole('button', { name: 'Blur', pressed: true }).waitFor()
  await page.removeLocatorHandler(notice)
})
