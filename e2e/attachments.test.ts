/*
 * Drives the message field in a real browser and checks what becomes of files that are picked,
 * sent, copied, undone or pasted. Files are made in memory, handed to the page's file input by
 * `pick` and found again as tiles, whose data attributes carry name and preview. What was stored
 * is read through `inside` and compared by digest, which shows whether bytes were changed on the
 * way. Expectations poll where the page may still be at work, since a key press returns before its
 * outcome is there.
 */
import type { Page } from 'playwright-core'
import { expect, test, vi } from 'vitest'
import * as inside from './app-inside.ts'
import { setUpApp } from './harness.ts'
import { getField, getTile } from './message-field.ts'
import { still } from './waiting.ts'

const app = setUpApp()

/** Signs somebody in who writes to themselves. */
async function openNotes(user: string): Promise<Page> {
  const page = await app.enter(user)
  await page.getByRole('banner').getByRole('button', { name: user }).click()
  // This click puts the caret into the field; tests rely on that when they go on with
  // `page.keyboard`.
  await getField(page).click()
  return page
}

type Given = { name: string; mimeType: string; buffer: Buffer }

/**
 * The type is only claimed, the bytes are plain text whatever it says. So a `video/mp4` made here
 * can't be decoded, which is how the broken files come about.
 */
const text = (name: string, content: string, mimeType = 'text/plain'): Given => ({
  name,
  mimeType,
  buffer: Buffer.from(content),
})

/** A picture that no two pixels of which are alike, so that it takes some room. */
async function createPhoto(
  page: Page,
  name: string,
  width: number,
  height: number,
  mimeType = 'image/jpeg',
): Promise<Given> {
  const data = await page.evaluate(
    ([width, height, type]) => {
      const canvas = Object.assign(document.createElement('canvas'), { width, height })
      const context = canvas.getContext('2d')!
      const image = context.createImageData(width, height)
      // Each fourth byte is the opacity and stays at 255. The others jump about, 0, 138, 25 in the
      // first pixel and 50, 188, 75 in the second, which leaves a compressor little to save.
      for (let i = 0; i < image.data.length; i++) image.data[i] = i % 4 === 3 ? 255 : (i * 7919) % 251
      context.putImageData(image, 0, 0)
      return canvas.toDataURL(type).split(',')[1]
    },
    [width, height, mimeType] as const,
  )
  return { name, mimeType, buffer: Buffer.from(data, 'base64') }
}

const pick = (page: Page, files: Given[]) => page.locator('input[type=file]').setInputFiles(files)
const tiles = (page: Page) => getField(page).locator('[data-file-id]')
const readNames = (page: Page) => tiles(page).evaluateAll(tiles => tiles.map(({ dataset }) => dataset.name))

test('files of all kinds become tiles in their order; large photos are scaled, each failure is named once', async () => {
  const page = await openNotes('anna')
  const photo = await createPhoto(page, 'photo.jpg', 3000, 2000)
  const small = await createPhoto(page, 'small.png', 100, 80, 'image/png')
  const long = `${'n'.repeat(245)}.txt`
  // Nine files go in at once and eight tiles are expected: the empty one is refused, the two
  // broken ones stay without a preview, and the second `a.txt` becomes `a (1).txt`, as names are
  // the keys of `files` in the message.
  await pick(page, [
    text('a.txt', 'First line\nSecond line'),
    photo,
    text('empty.txt', ''),
    text('broken.mp4', 'no film', 'video/mp4'),
    text('broken.jpg', 'no picture', 'image/jpeg'),
    small,
    text('a.txt', 'Another'),
    text('<img src=x onerror=alert(1)>.txt', 'markup'),
    text(long, 'long'),
  ])
  const names = [
    'a.txt',
    'photo.jpg',
    'broken.mp4',
    'broken.jpg',
    'small.png',
    'a (1).txt',
    '<img src=x onerror=alert(1)>.txt',
    long,
  ]
  await expect.poll(() => readNames(page)).toEqual(names)
  await page.getByText('Empty and not attached: empty.txt').waitFor()
  await pick(page, [text('none.txt', '')])
  await page.getByText('1 more').waitFor()
  // `in` asks whether the attribute is there, whatever its value. The two tiles without it are the
  // broken film and the broken picture.
  await expect
    .poll(() => tiles(page).evaluateAll(found => found.map(tile => 'hasThumbnail' in tile.dataset)))
    .toEqual([true, true, false, false, true, true, true, true])
  await page.keyboard.press('Control+Enter')
  await page.getByRole('article').first().waitFor()
  const [userId] = await inside.readUsers(page)
  await vi.waitFor(async () => {
    const [{ files }] = await inside.readMessages(page, userId)
    expect(Object.keys(files)).toEqual(names)
    expect(files['small.png']).toBe(inside.digest(small.buffer))
    // 3000 by 2000 is large enough to be scaled, so the stored photo has other bytes, while the
    // small picture arrives unchanged.
    expect(files['photo.jpg']).not.toBe(inside.digest(photo.buffer))
  })
})

/** Tells how the camera was held: 6 is upright. */
function turn({ buffer, ...photo }: Given, orientation: number): Given {
  const entry = [1, 0x12, 0, 3, 0, 0, 0, 1, 0, orientation, 0, 0]
  const notes = [...Buffer.from('Exif\0\0MM'), 0, 42, 0, 0, 0, 8, 0, 1, ...entry, 0, 0, 0, 0]
  // The declared length counts its own two bytes, so 32 bytes of notes give 34. The byte before it
  // is fixed at 0, so the notes may not grow beyond 253.
  const header = Buffer.from([0xff, 0xe1, 0, notes.length + 2, ...notes])
  // The first two bytes mark the start of a JPEG and have to stay in front; the header goes right
  // behind them, and the picture data remains as it was.
  return { ...photo, buffer: Buffer.concat([buffer.subarray(0, 2), header, buffer.subarray(2)]) }
}

/** What the tile of a picture shows near its upper and its lower edge, in steps of twenty. */
const readPicture = (page: Page, name: string) =>
  getTile(page, name)
    .locator('img')
    .evaluate(async (image: HTMLImageElement) => {
      await image.decode()
      const { naturalWidth: width, naturalHeight: height } = image
      const canvas = Object.assign(document.createElement('canvas'), { width, height })
      const context = canvas.getContext('2d')!
      context.drawImage(image, 0, 0)
      // One pixel from the middle column. Steps of twenty swallow the small changes JPEG makes:
      // 200 becomes 10, and so does 198; 40 becomes 2 and 255 becomes 13.
      const read = (y: number) =>
        Array.from(context.getImageData(width / 2, y, 1, 1).data, value => Math.round(value / 20))
      return { width, height, top: read(9), bottom: read(height - 9) }
    })

test('a photo taken upright stands upright, with its colours; a drawing without a ground is seen', async () => {
  const page = await openNotes('anna')
  const [photo, drawing] = await page.evaluate(() => {
    const paint = (width: number, height: number, type: string) => {
      const canvas = Object.assign(document.createElement('canvas'), { width, height })
      const context = canvas.getContext('2d')!
      context.fillStyle = 'rgb(200, 40, 40)'
      // Only the left third is painted. The rest stays transparent in the PNG and turns black in
      // the JPEG, which knows no transparency.
      context.fillRect(0, 0, width / 3, height)
      return canvas.toDataURL(type).split(',')[1]
    }
    return [paint(3000, 2000, 'image/jpeg'), paint(90, 60, 'image/png')]
  })
  const arm = { name: 'arm.jpg', mimeType: 'image/jpeg', buffer: Buffer.from(photo, 'base64') }
  const sign = { name: 'sign.png', mimeType: 'image/png', buffer: Buffer.from(drawing, 'base64') }
  await pick(page, [turn(arm, 6), sign])
  await getTile(page, 'sign.png').waitFor()
  const [red, black, white] = [
    [10, 2, 2, 13],
    [0, 0, 0, 13],
    [13, 13, 13, 13],
  ]
  // Turned upright, 3000 by 2000 becomes 2000 by 3000; at a height of 1225 the width is 816.7, cut
  // to 816. The painted left third is now the upper one, hence red above and black below.
  await expect.poll(() => readPicture(page, 'arm.jpg')).toEqual({ width: 816, height: 1225, top: red, bottom: black })
  // The middle column lies outside the red third, so white there means that the transparent ground
  // was filled.
  await expect.poll(() => readPicture(page, 'sign.png')).toMatchObject({ width: 300, top: white, bottom: white })
})

test('a file comes back from a sent message and from a draft, under a new name beside its like', async () => {
  const page = await openNotes('anna')
  const photo = await createPhoto(page, 'photo.jpg', 900, 600)
  await pick(page, [photo, text('letter.txt', 'Dear Ben')])
  await getTile(page, 'letter.txt').waitFor()
  // Copied out of the draft before it is sent, and pasted only after sending has emptied the
  // field, so both names are free again.
  await page.keyboard.press('Control+a')
  await page.keyboard.press('Control+c')
  await page.keyboard.press('Control+Enter')
  await page.getByRole('article').first().waitFor()
  await getField(page).click()
  await page.keyboard.press('Control+v')
  await expect.poll(() => readNames(page)).toEqual(['photo.jpg', 'letter.txt'])

  await page.getByRole('article').first().getByRole('button', { name: 'photo.jpg', expanded: false }).click()
  await page.getByRole('menuitem', { name: 'Copy' }).click()
  await getField(page).click()
  await page.keyboard.press('Control+End')
  await page.keyboard.press('Control+v')
  await expect.poll(() => readNames(page)).toEqual(['photo.jpg', 'letter.txt', 'photo (1).jpg'])
  await page.keyboard.press('Control+Enter')
  const [userId] = await inside.readUsers(page)
  const read = async () => (await inside.readMessages(page, userId))[0].files
  const same = inside.digest(photo.buffer)
  // Only the second message has three files, so the poll passes once that one stands first. The
  // digests are those of the originals: 900 by 600 is not scaled, and a copy keeps its bytes.
  await expect.poll(read).toEqual({ 'photo.jpg': same, 'letter.txt': inside.digest('Dear Ben'), 'photo (1).jpg': same })
})

test('files that came together go and come back together when that is undone and done again', async () => {
  const page = await openNotes('anna')
  await page.keyboard.type('Findings')
  // Twelve names reach `10.txt` and `11.txt`, which an alphabetical order would put before
  // `2.txt`, so a sorted list would not pass for the picked one.
  const names = Array.from({ length: 12 }, (_, i) => `${i}.txt`)
  await pick(
    page,
    names.map(name => text(name, name)),
  )
  await expect.poll(() => readNames(page)).toEqual(names)
  await getField(page).press('Control+z')
  await expect.poll(() => readNames(page)).toEqual([])
  await expect.poll(() => getField(page).innerText()).toContain('Findings')
  await getField(page).press('Control+y')
  await expect.poll(() => readNames(page)).toEqual(names)
})

test('what is written while a file is still on its way is undone by itself, and comes back', async () => {
  const page = await openNotes('anna')
  // With previews off the page asks before it makes any, which gives the test a time in which the
  // file is picked but not yet in the field.
  await inside.turnThumbnailsOff(page)
  await getField(page).pressSequentially('Findings')
  await pick(page, [text('a.txt', 'first')])
  const question = page.getByRole('dialog', { name: 'Show previews of these files?' })
  await question.waitFor() // until it is answered, the file waits
  await getField(page).pressSequentially(' of today')
  await getField(page).press('Control+z')
  await expect.poll(() => getField(page).innerText()).toMatch(/^Findings\s*$/)
  await getField(page).press('Control+y')
  await expect.poll(() => getField(page).innerText()).toBe('Findings of today')
  await question.getByRole('button', { name: 'Cancel' }).click()
  await expect.poll(() => readNames(page)).toEqual(['a.txt'])
})

test('whether there are pictures is asked once where the user wants to be asked', async () => {
  const page = await openNotes('anna')
  await inside.turnThumbnailsOff(page)
  const question = page.getByRole('dialog', { name: 'Show previews of these files?' })
  // Three files bring one question. OK gives previews to the two texts and not to `c.bin`, hence
  // the count of 2.
  await pick(page, [text('a.txt', 'first'), text('b.txt', 'second'), text('c.bin', '\0\0', 'application/x-data')])
  await question.getByRole('button', { name: 'OK' }).click()
  await expect.poll(() => getField(page).locator('[data-has-thumbnail]').count()).toBe(2)
  await pick(page, [text('d.txt', 'third')])
  await question.getByRole('button', { name: 'Cancel' }).click()
  await getField(page).getByText('d.txt').waitFor()
  await pick(page, [text('e.bin', '\0\0', 'application/x-data')])
  await getField(page).getByText('e.bin').waitFor()
  // Polling for 0 would pass at once, before a late dialog could show, so the count is taken
  // through `still`.
  expect(await still(page, () => question.count())).toBe(0)
})

test('who forges a copy gets nothing run or loaded; the looks stay, and a file that is not there is named', async () => {
  const page = await openNotes('ben')
  app.expectError(/inline event handler/) // refused while the markup is cleaned
  const requests: string[] = []
  page.on('request', request => requests.push(request.url()))
  const html =
    '<p onclick="alert(1)" style="color: red; background: url(https://example.org/a)">Hb 14' +
    '<img src="https://example.org/b" onerror="alert(1)"><script>alert(1)</script>' +
    '<span class="fileGridContainer" data-file-id="f1" data-url="blob:1" data-name="a.txt">' +
    '<img src="https://example.org/c"></span></p>'
  // The event is made by hand, so that it can carry the editor's own clipboard type besides
  // `text/html`. The markup is an argument because the function runs in the page and can't see the
  // test's variables.
  await getField(page).evaluate((field, html) => {
    const clipboardData = new DataTransfer()
    clipboardData.setData('x-hugerte/html', html)
    clipboardData.setData('text/html', html)
    field.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }))
  }, html)
  await getField(page).getByText('Hb 14').waitFor()
  await page.getByText('“a.txt” is no longer there.').waitFor()
  expect(await still(page, () => getField(page).innerHTML())).not.toMatch(/example\.org|alert|data-file-id/)
  const text = getField(page).getByText('Hb 14')
  // The colour stood in the same `style` attribute as the background picture, so this shows that
  // the attribute is sifted and not dropped whole.
  await expect.poll(() => text.evaluate(element => getComputedStyle(element).color)).toBe('rgb(255, 0, 0)')
  expect(requests.filter(url => url.includes('example.org'))).toEqual([])
})
