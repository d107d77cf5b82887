/*
 * Checks the app's file storage in a browser, in the desktop shell and on a phone played by a
 * bridge. One set of tests runs on all three, and further ones cover what is special to the
 * browser and to the phone. The tests send functions into a page, where the global storage does
 * the work, and compare the plain values that come back. Browser, bridge and site are started once
 * for all. Tests of one group share a page and its files, so they use names of their own or delete
 * what they wrote.
 */
import { createHash } from 'node:crypto'
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { type Browser, chromium, type Page } from 'playwright-core'
import type { FilesApiCommon } from 'src/storage/files-api-common'
import { afterAll, beforeAll, beforeEach, describe, expect, test } from 'vitest'
import { CHROMIUM_FLAGS, provideQuickest } from '../scripts/chromium.ts'
import { openDevice } from '../scripts/session-on-disk.ts'
import type { Storage } from './files-page.ts'
import { servePageModule } from './page-module.ts'
import { createPhone } from './phone-bridge.ts'
import { slice } from './sample-images.ts'
import { startTestShell } from './test-shell.ts'
import { outcomeOf, still } from './waiting.ts'

/**
 * Exists only in the page. Functions given to page.evaluate run there and see none of the
 * variables around them, which is why user, day and the like are handed over as arguments.
 */
declare const storage: Storage

const USER = '1000000000000001'
const GUEST = '20000000000000000001'
const DAY = '2026-12-31'

/**
 * Closing ends whatever stands behind the page as well, and removes its folder where it has one.
 */
type Device = { page: Page; close(): Promise<unknown> }

let phone: Awaited<ReturnType<typeof createPhone>>
let site: Awaited<ReturnType<typeof servePageModule>>
let browser: Browser
beforeAll(async () => {
  browser = await chromium.launch({ executablePath: provideQuickest(), args: CHROMIUM_FLAGS })
  phone = await createPhone()
  // The bridge must exist by now, because the site answers some requests through it.
  site = await servePageModule('e2e/files-page.ts', phone.serve)
})
afterAll(async () => {
  // The question marks matter when the start failed halfway: what was never started cannot be
  // closed, and that error would hide the first one.
  await browser?.close()
  site?.close()
  phone?.close()
})

async function openBrowser(prepare?: (page: Page) => Promise<unknown>): Promise<Device> {
  // A page opened this way has a context of its own, so it begins with empty storage and shares
  // none with the other pages.
  const page = await browser.newPage()
  // Has to come before goto, since scripts added to a page take effect only from its next load.
  await prepare?.(page)
  await page.goto(site.url)
  return { page, close: () => page.close() }
}

/** As most people open one: unlike the others here, it has a place on the disk. */
async function openNormalWindow(): Promise<Device> {
  const folder = await mkdtemp(join(tmpdir(), 'quorl-profile-'))
  const device = await openDevice(folder, provideQuickest())
  const page = await device.newPage()
  await page.goto(site.url)
  // The folder goes only after the browser has ended, because a running one keeps using its
  // profile.
  return { page, close: () => device.close().then(() => rm(folder, { recursive: true })) }
}

async function openShell(): Promise<Device> {
  const dataDir = await mkdtemp(join(tmpdir(), 'quorl-shell-'))
  const shell = await startTestShell({ url: site.url, dataDir })
  return { page: shell.page, close: () => shell.close().then(() => rm(dataDir, { recursive: true })) }
}

/**
 * Functions rather than open devices: the names are needed when the tests are collected, long
 * before anything has been started.
 */
const PLATFORMS: Record<string, () => Promise<Device>> = {
  browser: () => openBrowser(),
  shell: openShell,
  // The bridge is looked up when this is called; when the table is built, phone is still
  // undefined.
  phone: () => openBrowser(phone.attach),
}

describe.each(Object.keys(PLATFORMS))('files in the %s', platform => {
  let device: Device
  let page: Page
  beforeAll(async () => {
    device = await PLATFORMS[platform]()
    page = device.page
    // Loading the page does not by itself mean that its module has run to the end.
    await page.waitForFunction(() => 'storage' in globalThis)
  })
  afterAll(() => device?.close())

  // Creating a folder that exists already must do no harm, as this runs before each test. The list
  // is emptied in place, because the page's listener goes on adding to the same array.
  beforeEach(() =>
    page.evaluate(async user => {
      await storage.AppFiles.createAppDir()
      await storage.AppFiles.createUserDir(user)
      storage.reported.length = 0
    }, USER),
  )

  test('a stored file is found, shown in parts, and leaves nothing when deleted', async () => {
    const seen = await page.evaluate(
      async ([user, day]) => {
        const files = storage.createFilesApi(user)
        const read = async () => {
          const url = await files.getFileUrl(day, 'abc')
          return url && (await fetch(url)).text()
        }
        // An empty string means success, any other is the error. The writes run one after the
        // other, so the second text has to replace the first.
        const errors = [
          await files.writeFile(day, 'abc', new Blob(['first'])),
          await files.writeFile(day, 'abc', new Blob(['second text'])),
          await files.writeFile(day, 'abc-thumb', new Blob(['small'])),
        ]
        const before = { text: await read(), exists: await files.isFileExist(day, 'abc') }
        // Deleting by the plain name takes the small picture "abc-thumb" along.
        await files.deleteFile(day, 'abc')
        return {
          errors,
          before,
          after: [await read(), await files.isFileExist(day, 'abc'), await files.isFileExist(day, 'abc-thumb')],
        }
      },
      [USER, DAY],
    )
    expect(seen).toEqual({
      errors: ['', '', ''],
      before: { text: 'second text', exists: true },
      after: [undefined, false, false],
    })
  })

  // The empty name and the dots would mean a folder itself or its parent, the slashes a way into
  // another one. A zero character is not allowed in file names, and NUL is a reserved device name
  // on Windows.
  test.each(['', '.', '..', 'a/b', '../../x', 'a\\b', 'a\u0000b', 'NUL'])('the name %j is refused', async name => {
    const seen = await page.evaluate(
      async ([user, day, name]) => {
        const files = storage.createFilesApi(user)
        const blob = new Blob(['x'])
        // A proper file is written first; it shows at the end whether a refused name has touched
        // its neighbours.
        await files.writeEditorFileChunk('note', blob, true)
        const bytes = new ArrayBuffer(1)
        // The bad name takes each place in turn: as day, hash, avatar, background, segment and
        // editor file. If only the third call let it through, accepted would be [2].
        const errors = [
          await files.writeFile(name, 'hash', blob),
          await files.writeFile(day, name, blob),
          await files.writeAvatar(true, name, 'x'),
          await files.writeBackground(name, blob),
          await files.writeSegment(name, 0, bytes),
          await files.composeSegments(name, day, ''),
          await files.writeEditorFileChunk(name, blob, true),
          await files.copyEditorFileToUserFiles('note', day, name),
        ]
        // Deleting reports nothing to compare here, but with an empty name it could empty a whole
        // folder. That "note" is still listed rules this out.
        await files.deleteFile(day, name)
        await files.deleteSegments(name)
        await files.deleteEditorFile(name)
        return {
          accepted: errors.flatMap((error, index) => (error ? [] : [index])),
          read: [
            await files.getFileUrl(day, name),
            await files.getExpectedFilePath(day, name),
            await files.getAvatarUrl(false, name),
            await files.getEditorFile(name),
            await files.getSegmentsCount(name),
          ],
          // Nothing that was there is gone.
          kept: await files.getEditorFileNames(),
        }
      },
      [USER, DAY, name],
    )
    expect(seen).toEqual({ accepted: [], read: [undefined, undefined, undefined, null, 0], kept: ['note'] })
  })

  test('what comes in order is named while it comes', async () => {
    const parts = ['one', 'two', 'three']
    const names = await page.evaluate(
      async ([user, parts]) => {
        const files = storage.createFilesApi(user)
        const bytes = (text: string) => new TextEncoder().encode(text).buffer
        // Each piece waits for the one before, so they arrive in order and the hash can grow with
        // them.
        for (const [i, part] of parts.entries()) await files.writeSegment('named', i, bytes(`${part}.`))
        // Has a second segment but no first. Its 6 bytes match the size asked for below, and still
        // there can be no name for it.
        await files.writeSegment('part', 1, bytes('second'))
        // The number is the size of the whole: "one.", "two." and "three." make 4 + 4 + 6 = 14
        // bytes.
        const names = [await files.getSegmentsHash('named', 14), await files.getSegmentsHash('part', 6)]
        for (const hash of ['named', 'part']) await files.deleteSegments(hash)
        return names
      },
      [USER, parts] as const,
    )
    const digest = (text: string) => createHash('sha256').update(text).digest('hex')
    // The name is a hash of a hash: SHA-256 is taken again over the hexadecimal text of the first
    // one.
    expect(names).toEqual([digest(digest('one.two.three.')), null])
  })

  test('120 segments compose to the file once all are there', async () => {
    const seen = await page.evaluate(
      async ([user, day]) => {
        const files = storage.createFilesApi(user)
        const digest = async (blob: Blob) => {
          const bytes = new Uint8Array(await crypto.subtle.digest('SHA-256', await blob.arrayBuffer()))
          return bytes.join()
        }
        const segments = Array.from({ length: 120 }, () => crypto.getRandomValues(new Uint8Array(5000)).buffer)
        // Hands over a copy, so the original stays intact for the comparison at the end whatever
        // the writer does with its buffer.
        const write = (number: number) => files.writeSegment('big', number, segments[number].slice(0))
        // Mixes the order: 0, 77, 34, 111, 68 and so on. As 77 and 120 have no common divisor,
        // each number comes exactly once. 63 is held back.
        const order = segments.map((_, number) => (number * 77) % 120).filter(number => number !== 63)
        const errors = (await Promise.all(order.map(write))).filter(Boolean)
        // Composing too early must fail by naming the gap, and leave no file and all 119 segments,
        // so that it can be tried again.
        const early = await files.composeSegments('big', day, 'application/dicom')
        const between = [await files.isFileExist(day, 'big'), await files.getSegmentsCount('big')]
        // The arguments are worked out from left to right, so the missing segment is stored before
        // composing begins.
        errors.push(await write(63), await files.composeSegments('big', day, 'application/dicom'))
        const composed = await (await fetch((await files.getFileUrl(day, 'big'))!)).blob()
        return {
          errors: errors.filter(Boolean),
          early,
          between,
          isSame: (await digest(composed)) === (await digest(new Blob(segments))),
          left: await files.getSegmentsCount('big'),
        }
      },
      [USER, DAY],
    )
    expect(seen).toEqual({ errors: [], early: 'Segment 63 is missing', between: [false, 119], isSame: true, left: 0 })
  })

  test('of two avatars written at once the second stays', async () => {
    const seen = await page.evaluate(async user => {
      const files = storage.createFilesApi(user)
      // The first picture is far longer than the second and may take longer to store. The later
      // call has to win even if it would be done sooner.
      const picture = (letter: string) => `data:image/png;base64,${letter.repeat(200_000)}`
      const errors = await Promise.all([
        files.writeAvatar(false, 'ab12', picture('A')),
        files.writeAvatar(false, 'ab12', 'data:,Zoë'),
      ])
      const stored = await files.getAvatarUrl(false, 'ab12')
      // The first argument separates two kinds of avatar: the same id under the other kind must
      // find nothing.
      const other = await files.getAvatarUrl(true, 'ab12')
      // Removing what is already gone is no error either.
      errors.push(await files.removeAvatar(false, 'ab12'), await files.removeAvatar(false, 'ab12'))
      return { errors, stored, other, removed: await files.getAvatarUrl(false, 'ab12') }
    }, USER)
    expect(seen).toEqual({ errors: ['', '', '', ''], stored: 'data:,Zoë', other: undefined, removed: undefined })
  })

  test('many files written at once into a new folder are all there', async () => {
    const missing = await page.evaluate(async user => {
      const files = storage.createFilesApi(user)
      const hashes = Array.from({ length: 150 }, (_, number) => `hash${number}`)
      // The folder for this day does not exist yet, so all 150 writes want to create it at the
      // same moment.
      const write = (hash: string) => files.writeFile('2027-01-01', hash, new Blob([hash]))
      const errors = (await Promise.all(hashes.map(write))).filter(Boolean)
      const found = await Promise.all(hashes.map(hash => files.isFileExist('2027-01-01', hash)))
      // Errors and missing names share one list, so a failure shows which file it was.
      return [...errors, ...hashes.filter((_, i) => !found[i])]
    }, USER)
    expect(missing).toEqual([])
  })

  test('backgrounds are listed without the videos', async () => {
    const texts = await page.evaluate(async user => {
      const files = storage.createFilesApi(user)
      // Of these, "video-1" and "sea-v.mp4" count as videos; "thumb-1" does not.
      for (const name of ['picture', 'video-1', 'thumb-1', 'sea-v.mp4']) {
        await files.writeBackground(name, new Blob([name]))
      }
      const texts = async () =>
        Promise.all((await files.getBackgroundsUrls()).map(async url => (await fetch(url)).text()))
      const before = await texts()
      await files.deleteBackground('picture')
      // Sorted because the order of the listing is not part of what is promised.
      return { before: before.sort(), after: await texts() }
    }, USER)
    expect(texts).toEqual({ before: ['picture', 'thumb-1'], after: ['thumb-1'] })
  })

  test('a file that the editor wrote in pieces is taken over whole', async () => {
    const seen = await page.evaluate(
      async ([user, day]) => {
        const files = storage.createFilesApi(user)
        // The browser keeps whole files only.
        const pieces = storage.isWeb ? ['one two'] : ['one ', 'two']
        // The last argument says whether to begin anew. The old draft is longer than the new text,
        // so any rest of it would show.
        const errors = [await files.writeEditorFileChunk('draft', new Blob(['a former draft']), true)]
        for (const [number, piece] of pieces.entries()) {
          // !number is true only for the first piece: "one " begins the file and "two" is added to
          // it.
          errors.push(await files.writeEditorFileChunk('draft', new Blob([piece]), !number))
        }
        errors.push(await files.copyEditorFileToUserFiles('draft', day, 'copy'))
        const draft = await (await files.getEditorFile('draft'))?.text()
        // The draft goes before the copy is read, so the copy has to stand on its own.
        await files.deleteEditorFile('draft')
        const copy = await (await fetch((await files.getFileUrl(day, 'copy'))!)).text()
        return { errors: errors.filter(Boolean), draft, copy, left: await files.getEditorFile('draft') }
      },
      [USER, DAY],
    )
    expect(seen).toEqual({ errors: [], draft: 'one two', copy: 'one two', left: null })
  })

  test('guests of earlier runs go, users stay', async () => {
    await page.evaluate(async guest => {
      await storage.AppFiles.createUserDir(guest)
      await storage.createFilesApi(guest).writeFile('2026-12-31', 'x', new Blob(['x']))
      storage.AppFiles.cleanOldGuests()
    }, GUEST)
    const namesOf = () => page.evaluate(async () => (await storage.AppFiles.getDirContent()).map(entry => entry.name))
    // The cleaning is not awaited, hence the polling. Afterwards the list is read until it is
    // still, to see that the user's folder does not go a little later.
    await expect.poll(namesOf).not.toContain(GUEST)
    expect(await still(page, namesOf)).toContain(USER)

    const exist = await page.evaluate(async guest => {
      const files = storage.createFilesApi(guest)
      await storage.AppFiles.createUserDir(guest)
      // Enough files to keep the cleaning busy while the guest is already writing again.
      for (let i = 0; i < 30; i++) await files.writeFile('2026-12-31', `old${i}`, new Blob(['x']))
      // The same guest comes back while the former files are still going.
      storage.AppFiles.cleanOldGuests(guest)
      await storage.AppFiles.createUserDir(guest)
      await files.writeFile('2026-12-31', 'new', new Blob(['x']))
      const pause = (ms: number) => new Promise(resolve => setTimeout(resolve, ms))
      // Once the last old file is gone, the cleaning has got through the former ones. "new" lies
      // under the same guest and day, and must not have gone with them.
      while (await files.isFileExist('2026-12-31', 'old29')) await pause(20)
      await pause(300) // whatever else goes
      return files.isFileExist('2026-12-31', 'new')
    }, GUEST)
    expect(exist).toBe(true)
  })
})

describe('in the browser', () => {
  let device: Device
  beforeAll(async () => {
    device = await PLATFORMS.browser()
  })
  afterAll(() => device?.close())

  // Makes the private file system fail the way it does where there is none. It is set before the
  // app's script runs, so the app meets it from the start.
  const withoutPlace = (page: Page) =>
    page.addInitScript(() => void (navigator.storage.getDirectory = () => Promise.reject(new Error('None here'))))

  // The last value is how many files should lie in the folder "received": both of them, none, or
  // null where there is no such file system.
  test.each([
    ['a normal window', openNormalWindow, 2],
    ['a private window', () => openBrowser(), 0],
    ['a browser without a private file system', () => openBrowser(withoutPlace), null],
  ])('in %s, large files stay, whoever deletes what they were made of', async (_, open, inPlace) => {
    const { page, close } = await open()
    await page.waitForFunction(() => 'storage' in globalThis)
    const seen = await page.evaluate(
      async ([user, day]) => {
        await storage.AppFiles.createUserDir(user)
        const files = storage.createFilesApi(user)
        // Three pieces of 3,000,000 letters, 9 MB in all, count as a large file.
        const pieces = ['a', 'b', 'c'].map(letter => letter.repeat(3_000_000))
        await files.writeEditorFileChunk('draft', new Blob(pieces), true)
        await files.copyEditorFileToUserFiles('draft', day, 'copy')
        // The copy must not lean on the draft that it was made from.
        await files.deleteEditorFile('draft')
        for (const [i, piece] of pieces.entries()) {
          await files.writeSegment('arrived', i, new TextEncoder().encode(piece).buffer)
        }
        await files.composeSegments('arrived', day, 'text/plain')

        // null stands for a refused file system from here on, and the steps below then pass over
        // the folder.
        const root = await navigator.storage.getDirectory().catch(() => null)
        const folder = await root?.getDirectoryHandle('received', { create: true })
        const names: string[] = []
        if (folder) for await (const name of (folder as any).keys()) names.push(name)
        // Chromium does this to private windows after ten idle minutes.
        if (!names.length) await root?.removeEntry('received', { recursive: true })
        // Where the folder was empty it has just been removed, and both files must be readable in
        // full even so.
        const read = async (name: string) => (await fetch((await files.getFileUrl(day, name))!)).text()
        const whole = pieces.join('')
        return [(await read('copy')) === whole, (await read('arrived')) === whole, folder ? names.length : null]
      },
      [USER, DAY] as const,
    )
    expect(seen).toEqual([true, true, inPlace])
    await close()
  })

  test('who closes the tab leaves no file there, but for the piece of one that arrives in that second', async () => {
    // Needs a window with a place on the disk; in a private one nothing would lie in the folder
    // that is counted.
    const { page, close } = await openNormalWindow()
    await page.evaluate(
      async ([user, day, image]) => {
        // Set up before the first file is written, so that all of them fall under it.
        await storage.DuplicateInstanceProbe.deleteAtEnd()
        await storage.AppFiles.createUserDir(user)
        const files = storage.createFilesApi(user)
        const arrive = (name: string) => files.writeSegment(name, 0, new ArrayBuffer(1_000_000))
        await arrive('whole')
        await files.composeSegments('whole', day, 'text/plain')
        await arrive('waiting')
        // Of a study that is being attached, one image is read, and the next one takes long.
        const open = [() => new Blob([new Uint8Array(image)]), () => new Promise<Blob>(() => undefined)]
        // The second source never opens, so reading the study stays unfinished and the file of its
        // first image is still in use when the tab closes.
        const sources = open.map((open, index) => ({ path: String(index), size: image.length, open }))
        // Goes on as soon as the first image is reported. The reading itself is not awaited, for
        // it would never end.
        await new Promise<void>(resolve => {
          void storage.readImages(sources, { onProgress: () => resolve(), isOver: () => false })
        })
        // Sets the earlier files apart in time from the last one, the only one that may be left
        // behind.
        await new Promise(resolve => setTimeout(resolve, 2000))
        await arrive('arriving')
      },
      [USER, DAY, [...slice(1, 1)]] as const,
    )
    // A page of the same context and site sees the same private files. It shows only a picture, so
    // no code of the app runs there to tidy up or to add anything.
    const next = await page.context().newPage()
    await next.goto(`${site.url}/favicon.svg`)
    const countFiles = () =>
      next.evaluate(async () => {
        const root = await navigator.storage.getDirectory()
        // Without the option to create it, a missing folder is an error; it counts as no files.
        const folder = await root.getDirectoryHandle('received').catch(() => null)
        let count = 0
        if (folder) for await (const _ of (folder as any).keys()) count++
        return count
      })
    // The composed file, the waiting segment, the image that was read and the segment that has
    // just arrived.
    expect(await outcomeOf(countFiles())).toBe(4)
    await page.close()
    // Polled, because the deleting may go on for a moment after the tab has closed.
    await expect.poll(countFiles).toBeLessThanOrEqual(1)
    await close()
  })

  test('a file that finds no room is an error, and what was stored stays readable', async () => {
    const { page } = device
    const write = (size: number, letter: string) =>
      page.evaluate(
        async ([user, day, size, letter]) => {
          await storage.AppFiles.createUserDir(user)
          return storage.createFilesApi(user).writeFile(day, 'same', new Blob([letter.repeat(size)]))
        },
        [USER, DAY, size, letter] as const,
      )
    // Before the first write: the browser remembers for a while how much room there was.
    const session = await page.context().newCDPSession(page)
    // There is room for one file of 5,000,000 bytes but not for two. The second write can
    // therefore not be stored beside the first, and the first must not be given up for it.
    await session.send('Storage.overrideQuotaForOrigin', { origin: site.url, quotaSize: 7_000_000 })
    expect(await write(5_000_000, 'a')).toBe('')
    expect(await write(5_000_000, 'b')).not.toBe('')
    const text = await page.evaluate(
      async ([user, day]) => (await fetch((await storage.createFilesApi(user).getFileUrl(day, 'same'))!)).text(),
      [USER, DAY],
    )
    expect(text).toBe('a'.repeat(5_000_000))
  })
})

describe('on a phone', () => {
  let device: Device
  beforeAll(async () => {
    device = await PLATFORMS.phone()
  })
  afterAll(() => device?.close())

  test('a file composed only in part does not count as received', async () => {
    await device.page.evaluate(async user => {
      await storage.AppFiles.createUserDir(user)
      const files = storage.createFilesApi(user)
      for (let number = 0; number < 120; number++) {
        // Each segment is 10 bytes, all with its own number as value.
        await files.writeSegment('part', number, new Uint8Array(10).fill(number).buffer)
      }
    }, USER)
    const compose = () =>
      device.page.evaluate(
        async ([user, day]) => {
          const files = storage.createFilesApi(user)
          const error = await files.composeSegments('part', day, 'image/png')
          return [error, await files.isFileExist(day, 'part'), await files.getSegmentsCount('part')]
        },
        [USER, DAY],
      )
    phone.transfers.length = 0
    phone.setFull(true)
    // A full phone breaks the composing off. The half-written file must not be found, and all 120
    // segments stay, so that nothing has to be sent again.
    expect(await compose()).toEqual([expect.stringContaining('No space left'), false, 120])
    phone.setFull(false)
    // Forgets the transfers of the failed attempt, so that only those of the second are counted.
    phone.transfers.length = 0
    expect(await compose()).toEqual(['', true, 0])
    // Segments travel in groups of at most 50: 120 of them make three transfers, of 500, 500 and
    // 200 bytes.
    expect(phone.transfers).toEqual([50, 50, 20].map(segments => ({ method: 'PUT', bytes: segments * 10 })))
  })

  test('files are saved to the phone’s own folder, and one that is missing is named', async () => {
    const reported = await device.page.evaluate(
      async ([user, day]) => {
        await storage.AppFiles.createUserDir(user)
        const files = storage.createFilesApi(user) as FilesApiCommon
        await files.writeFile(day, 'scan', new Blob(['scan']))
        // Empties the list after the preparation, so that what is left at the end comes from the
        // saving alone.
        storage.reported.length = 0
        // "gone" was never stored. It has to be reported by the file name that the user knows,
        // while "scan" is saved without a word.
        const saved = ['scan', 'gone'].map(hash => ({ dir: day, hash, fileName: `${hash}.png`, mimeType: 'image/png' }))
        await files.downloadFiles(saved)
        await files.downloadBlob('letter.pdf', 'application/pdf', new Blob(['letter']))
        return storage.reported
      },
      [USER, DAY],
    )
    expect(reported).toEqual([{ message: 'flash.errors.file_not_saved', options: { name: 'gone.png' } }])
  })

  test('an archive is read in parts, though the page is told neither its size nor parts of it', async () => {
    // The bridge notes what passes through it; the list is emptied here to measure this test
    // alone.
    phone.transfers.length = 0
    const seen = await device.page.evaluate(
      async ([user, day]) => {
        const { AppFiles, createFilesApi, ZipService } = storage
        await AppFiles.createUserDir(user)
        const files = createFilesApi(user)
        const writer = await ZipService.createWriter()
        // Random bytes hardly shrink when packed, so the two entries keep about 1 MB each. They
        // are made in 16 parts because getRandomValues gives at most 65,536 bytes at a time.
        const noise = () => new Blob(Array.from({ length: 16 }, () => crypto.getRandomValues(new Uint8Array(65_536))))
        for (const name of ['0', '1']) await ZipService.addToWriter(writer, { name, blob: noise() })
        await ZipService.addToWriter(writer, { name: '2', blob: new Blob(['the last image']) })
        const archive = await ZipService.closeWriter(writer)
        await files.writeFile(day, 'study', archive)
        const { entries, zipReader } = await ZipService.readFromURL((await files.getFileUrl(day, 'study'))!)
        // Reads only the small last entry. The list of entries stands at the end of an archive, so
        // the two large ones need never be fetched.
        const text = await (await ZipService.getBlobData(entries[2]))?.text()
        await ZipService.close(zipReader)
        return { size: archive.size, text }
      },
      [USER, DAY],
    )
    expect(seen.text).toBe('the last image')
    const read = phone.transfers.filter(({ method }) => method === 'GET').reduce((sum, { bytes }) => sum + bytes, 0)
    // More than 0 shows that the reading did go through the bridge; less than half of the archive
    // shows that it was not fetched whole.
    expect([read > 0, read < seen.size / 2]).toEqual([true, true])
  })

  test('what a full phone has not saved does not count as saved', async () => {
    const save = () =>
      device.page.evaluate(async user => {
        await storage.AppFiles.createUserDir(user)
        const files = storage.createFilesApi(user) as FilesApiCommon
        return files.downloadBlob('voice.webm', 'audio/webm', new Blob(['voice']))
      }, USER)
    phone.setFull(true)
    // The answer tells whether the file was saved, so the failure reaches the caller instead of
    // passing for success.
    expect(await save()).toBe(false)
    phone.setFull(false)
    expect(await save()).toBe(true)
  })

  test('a recorded video arrives byte for byte, an empty file too', async () => {
    const seen = await device.page.evaluate(
      async ([user, day]) => {
        await storage.AppFiles.createUserDir(user)
        const files = storage.createFilesApi(user)
        // The type itself holds a comma, the sign after which the content of a data URL begins.
        // Cutting at the first one would put part of the type into the file.
        const error = await files.writeFile(day, 'video', new Blob(['moving'], { type: 'video/webm;codecs=vp8,opus' }))
        // Without a single byte to send, the file must still be created and found.
        await files.writeFile(day, 'empty', new Blob([]))
        const text = await (await fetch((await files.getFileUrl(day, 'video'))!)).text()
        return { error, text, empty: await files.isFileExist(day, 'empty') }
      },
      [USER, DAY],
    )
    expect(seen).toEqual({ error: '', text: 'moving', empty: true })
  })
})
