/*
 * Looks for traces that a user leaves on a device after logging out, closing the tab, a crash or
 * the deletion of messages or account. Rare words go into a contact's name, into sent and received
 * messages, into a draft and into files, by way of doEverything. Then all storage is searched for
 * them: in the browser with findOnSite from a second tab, on the desktop with findStored in the
 * data folder. The browser test first makes sure that the file contents can be found, and both
 * poll afterwards, as clearing up takes a while.
 */
import { mkdtemp, readdir, readFile, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, afterEach, beforeAll, beforeEach, describe, expect, test } from 'vitest'
import type { Shell } from '../shell/start.ts'
import * as inside from './app-inside.ts'
import { setUpApp } from './harness.ts'
import { getField, getTile } from './message-field.ts'
import { startTestShell } from './test-shell.ts'
import { openTab } from './used-pages.ts'
import { outcomeOf } from './waiting.ts'

const app = setUpApp()

/**
 * Each of these words occurs nowhere else. Search indexes share the first letters of neighbours, so each is looked for
 * without them.
 */
const WORDS = {
  name: 'Xylokrabbe',
  book: 'Quarzmoewe',
  sent: { text: 'Zunderkolibri', file: 'Wolframkeks', content: 'Pfefferstelze' },
  received: { text: 'Kupferlurch', file: 'Juchtenqualle', content: 'Moosgranate' },
  draft: { text: 'Ypsilonfasan', file: 'Vulkanmolch', content: 'Distelpanzer' },
}
const { name, book, sent, received, draft } = WORDS
const inMessages = [sent, received].flatMap(message => Object.values(message))
/**
 * The order matters: both searches answer in the order of this list, and the tests compare with
 * lists built in the same order.
 */
const ALL = [name, book, ...inMessages, ...Object.values(draft)]

/**
 * Without its first two letters Xylokrabbe is looked for as "lokrabbe", in any case.
 */
const find = (content: string, words: readonly string[]) => {
  const text = content.toLowerCase()
  return words.filter(word => text.includes(word.slice(2).toLowerCase()))
}

let folder: string
// Each file holds its word, filled up with spaces to 4000 characters, 550 times over: 2.2 million
// characters.
beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'quorl-findings-'))
  // Large files are kept in another place than small ones. Each piece of them is known, but quickly searched.
  for (const { file, content } of [sent, received, draft])
    await writeFile(join(folder, file), content.padEnd(4000).repeat(550))
})
afterAll(() => rm(folder, { recursive: true, force: true }))

/**
 * Leaves the message unsent. Whoever calls this either sends it with Control+Enter or keeps it as
 * a draft.
 */
async function write(page: Page, partner: string, { text, file }: typeof sent) {
  await inside.openChat(page, partner)
  await getField(page).click()
  await page.keyboard.insertText(text) // at once: each key costs
  await page.locator('input[type=file]').first().setInputFiles(join(folder, file))
  // Without this wait the message could be sent before its file is in it.
  await getTile(page, file).waitFor()
}

/** Everything once that leaves words behind. */
async function doEverything(page: Page, own: string, ben: Page) {
  const bensId = app.idOf('ben')
  await inside.nameContact(page, bensId, name, book)
  await Promise.all([write(page, bensId, sent), write(ben, own, received)])
  await page.keyboard.press('Control+Enter')
  // The first message has to arrive before Ben sends his. That settles the order of the two, and
  // the last check can expect the received one ahead of the sent one.
  await expect.poll(() => inside.readArrived(ben, own, 1)).toEqual([[expect.stringContaining(sent.text), true]])
  await ben.keyboard.press('Control+Enter')
  // Written after sending, since the field is needed for both, and never sent: it stands for what
  // a user leaves unfinished.
  await write(page, bensId, draft)
  await expect
    .poll(() => inside.readArrived(page, bensId, 2))
    .toEqual([
      [expect.stringContaining(received.text), true],
      [expect.stringContaining(sent.text), true],
    ])
}

async function enterAsGuest(page: Page, guestName: string): Promise<string> {
  await page.getByLabel('Guest name').fill(guestName)
  await page.getByText('I agree to the').click({ position: { x: 2, y: 8 } })
  await page.getByRole('button', { name: 'Enter' }).click()
  await app.solveCaptcha(page)
  await app.closePrompt(page)
  // The list of users is empty until the guest has been let in, so its first entry is read only
  // once there is exactly one.
  await expect.poll(() => inside.readUsers(page)).toHaveLength(1)
  return (await outcomeOf(inside.readUsers(page)))[0]
}

/** In all that the site has stored in this browser, read from an address of the site where the app doesn't run. */
const findOnSite = (page: Page): Promise<string[]> =>
  page.evaluate(async words => {
    const found = new Set<string>()
    // Does the same as find, which can't be called here: the function is handed to the page as
    // text and knows only its argument.
    const search = (text: string) => {
      const lower = text.toLowerCase()
      for (const word of words) if (lower.includes(word.slice(2).toLowerCase())) found.add(word)
    }
    // Goes down through arrays and objects, keys included, until it meets something that can be
    // read as text. Bytes are wrapped in a Blob to be decoded, and null, numbers and the like are
    // searched as strings.
    const searchValue = async (value: unknown): Promise<void> => {
      if (value instanceof Blob) return search(await value.text())
      if (value instanceof ArrayBuffer || ArrayBuffer.isView(value))
        return searchValue(new Blob([value as ArrayBuffer]))
      if (!value || typeof value !== 'object') return search(String(value))
      for (const [key, entry] of Object.entries(value)) {
        search(key)
        await searchValue(entry)
      }
    }
    await searchValue([document.cookie, Object.entries(localStorage), Object.entries(sessionStorage)])
    for (const { name } of await indexedDB.databases()) {
      const db = await new Promise<IDBDatabase>((resolve, reject) => {
        // Without a version number this opens the database as it is and starts no upgrade.
        const request = indexedDB.open(name!)
        request.onsuccess = () => resolve(request.result)
        request.onerror = () => reject(request.error)
      })
      for (const store of db.objectStoreNames) {
        const rows = db.transaction(store).objectStore(store)
        // Both requests are made before anything is awaited, because a transaction commits by
        // itself once it has no request left.
        for (const request of [rows.getAllKeys(), rows.getAll()]) {
          await new Promise(resolve => (request.onsuccess = resolve))
          await searchValue(request.result)
        }
      }
      // An open connection would hold up the app when it wants to delete this database, and this
      // search runs again and again while the app clears up.
      db.close()
    }
    for (const name of await caches.keys()) {
      const cache = await caches.open(name)
      for (const { url } of await cache.keys()) await searchValue([url, await (await cache.match(url))?.text()])
    }
    // Folders are searched to any depth, and the names of files and folders count as much as the
    // contents.
    const searchFolder = async (folder: FileSystemDirectoryHandle) => {
      for await (const entry of (folder as any).values()) {
        search(entry.name)
        await (entry.kind === 'file' ? searchValue(await entry.getFile()) : searchFolder(entry))
      }
    }
    await searchFolder(await navigator.storage.getDirectory())
    return words.filter(word => found.has(word))
  }, ALL)

const closeNotice = (page: Page) => page.getByRole('dialog').getByRole('button', { name: 'OK' }).click()

const logOutByServer = (userId: string) => app.control('POST emit', { type: 'c:li', payload: { userId } })

// Each of these lasts for several ends: what costs most are the pages.
const PATIENCE_MS = 400_000

describe('in a browser, nothing of a user is left', () => {
  /** Answers where the next one signs in. */
  type Leave = (page: Page, own: string) => Promise<Page>
  const logOut: Leave = async (page, own) => {
    await inside.signOut(page, own)
    return page
  }
  const beLoggedOut: Leave = async (page, own) => {
    await logOutByServer(own)
    await closeNotice(page)
    return page
  }
  const loseAccount: Leave = async page => {
    await app.control('POST delete-account', { account: 'anna' })
    return page
  }
  // The context has to be fetched while the page is there. A new page of the same context sees the
  // same storage, but stays blank here: what was stored must go without the app being opened
  // again.
  const closeTab = async (page: Page) => {
    const context = page.context()
    await page.close()
    return context.newPage()
  }
  // Going to this address ends the page's process, so the navigation fails and its error is
  // dropped. The app gets no chance to clear up on the way out, which is why it is opened again
  // before anything is searched.
  const crash: Leave = async page => {
    await page.goto('chrome://crash').catch(() => undefined)
    const next = await closeTab(page)
    await next.goto('/')
    await next.getByLabel('Username').waitFor()
    return next
  }

  // The ways of a row run one after another with the same browser storage. loseAccount has to be
  // last, as each round starts by signing in to the account that it deletes.
  test.each([
    [
      'who has logged out, is logged out by the server, or whose account is deleted',
      [logOut, beLoggedOut, loseAccount],
    ],
    ['who has closed the tab, and after a crash, once the app is open again', [closeTab, crash]],
  ])('%s', { timeout: PATIENCE_MS }, async (_, ways) => {
    const ben = await app.enter('ben')
    let page = await app.openForm()
    const other = await openTab(page)
    await other.goto('/favicon.svg')
    for (const leave of ways) {
      // After closeTab the page is still blank, and the form to sign in has to be loaded first.
      if (!page.url().startsWith('http')) await page.goto('/')
      await app.signIn(page, 'anna')
      await doEverything(page, app.idOf('anna'), ben)
      // Proves that the search finds what is there. Without it the empty result below could also
      // come from a search that sees nothing.
      expect(await findOnSite(other)).toEqual(expect.arrayContaining([sent.content, received.content]))
      page = await leave(page, app.idOf('anna'))
      await expect.poll(() => findOnSite(other)).toEqual([])
    }
  })
})

describe('on the desktop', () => {
  let dataDir: string
  let shell: Shell
  // Uses the same folder each time, so a second start finds what the first has left.
  const start = async () => {
    shell = await startTestShell({ url: app.url, dataDir })
  }
  /** In every byte of databases and files, and in their names. */
  const findStored = async (words: readonly string[] = ALL) => {
    const entries = await readdir(dataDir, { recursive: true, withFileTypes: true })
    const paths = entries.map(entry => join(entry.parentPath, entry.name)).filter(path => !path.includes('profile'))
    // In latin1 each byte becomes one character, so plain words can be found between binary data
    // and no byte is lost in decoding.
    const contents = await Promise.all(paths.map(path => readFile(path, 'latin1').catch(() => ''))) // a folder, or gone
    return find([...paths, ...contents].join('\n'), words)
  }

  beforeEach(async () => {
    dataDir = await mkdtemp(join(tmpdir(), 'quorl-nothing-left-'))
    await start()
  })
  // The shell is missing if its start has failed. It is closed before the folder goes, as it might
  // still write there.
  afterEach(async () => {
    await shell?.close()
    await rm(dataDir, { recursive: true, force: true })
  })

  test('nothing is left of a guest when the app was killed, of a user the messages, and of those nothing once they are deleted', {
    timeout: PATIENCE_MS,
  }, async () => {
    const ben = await app.enter('ben')
    const guest = await enterAsGuest(shell.page, 'Hanna Wurzelbiber')
    await app.closeIntroduction(shell.page)
    await doEverything(shell.page, guest, ben)
    await shell.close()
    await start()
    await shell.page.getByLabel('Username').waitFor()
    // Here the guest's id and name are looked for too, in addition to the words.
    await expect.poll(() => findStored([...ALL, guest, 'Wurzelbiber'])).toEqual([])

    const [own, bensId] = [app.idOf('clara'), app.idOf('ben')]
    // Of a user with an account the messages and the contact stay, in the order of ALL, but not
    // the draft.
    const kept = [name, book, ...inMessages]
    await app.signIn(shell.page, 'clara')
    await app.closeIntroduction(shell.page)
    await doEverything(shell.page, own, ben)
    await shell.close()
    await start()
    // Nobody signs in again after this restart: Clara's session has to go on by itself.
    await inside.waitUntilOnline(shell.page)
    await expect.poll(() => findStored()).toEqual(kept)
    const { page } = shell
    await write(page, bensId, draft)
    await logOutByServer(own)
    await expect.poll(() => inside.readUsers(page)).toEqual([])
    await expect.poll(() => findStored()).toEqual(kept)

    await closeNotice(page)
    await app.openSession(page, 'clara')
    await inside.waitUntilOnline(page)
    await write(page, bensId, draft)
    // Of the draft only the content of its file may be found while it is being written, not its
    // text or the file's name.
    await expect.poll(() => findStored()).toEqual(ALL.filter(word => word !== draft.text && word !== draft.file))
    // With false the received messages have to go. The call with true further down has to take the
    // sent ones and the contact's name as well.
    await inside.deleteMessages(page, bensId, false)
    await expect.poll(() => findStored(Object.values(received))).toEqual([])
    await inside.deleteMessages(page, bensId, true)
    await expect.poll(() => findStored([...inMessages, name])).toEqual([])
    await app.control('POST delete-account', { account: 'clara' })
    // Only now is the whole list asked for again, including the word for the address book, which
    // the deletion of messages leaves unchecked.
    await expect.poll(() => findStored()).toEqual([])
  })
})
