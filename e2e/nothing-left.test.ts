import { mkdtemp, readdir, readFile, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { afterEach, beforeEach, describe, expect, test } from 'vitest'
import { type Shell, startShell } from '../shell/start.ts'
import * as inside from './app-inside.ts'
import { setUpApp } from './harness.ts'
import { getField, getTile } from './message-field.ts'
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
const ALL = [name, book, ...inMessages, ...Object.values(draft)]

const find = (content: string, words: readonly string[]) => {
  const text = content.toLowerCase()
  return words.filter(word => text.includes(word.slice(2).toLowerCase()))
}

async function write(page: Page, partner: string, { text, file, content }: typeof sent) {
  await inside.openChat(page, partner)
  await getField(page).click()
  await page.keyboard.type(text)
  const buffer = Buffer.from(content.repeat(200_000)) // large files are kept in another place than small ones
  await page
    .locator('input[type=file]')
    .first()
    .setInputFiles([{ name: file, mimeType: 'application/x-finding', buffer }])
  await getTile(page, file).waitFor()
}

/** Everything once that leaves words behind. */
async function doEverything(page: Page, own: string) {
  const ben = await app.enter('ben')
  const bensId = app.idOf('ben')
  await inside.nameContact(page, bensId, name, book)
  const texts = async (reader: Page, partner: string) =>
    (await inside.readMessages(reader, partner)).map(({ text, files }) => [text, Object.values(files).every(Boolean)])
  await write(page, bensId, sent)
  await page.keyboard.press('Control+Enter')
  await expect.poll(() => texts(ben, own)).toEqual([[expect.stringContaining(sent.text), true]])
  await write(ben, own, received)
  await ben.keyboard.press('Control+Enter')
  await expect
    .poll(() => texts(page, bensId))
    .toEqual([
      [expect.stringContaining(received.text), true],
      [expect.stringContaining(sent.text), true],
    ])
  await write(page, bensId, draft)
}

async function enterAsGuest(page: Page, guestName: string): Promise<string> {
  await page.getByLabel('Guest name').fill(guestName)
  await page.getByText('I agree to the').click({ position: { x: 2, y: 8 } })
  await page.getByRole('button', { name: 'Enter' }).click()
  await app.solveCaptcha(page)
  await app.closePrompt(page)
  await expect.poll(() => inside.readUsers(page)).toHaveLength(1)
  return (await outcomeOf(inside.readUsers(page)))[0]
}

/** All that the site has stored in this browser, read from an address of the site where the app doesn't run. */
async function readSite(page: Page): Promise<string> {
  return page.evaluate(async () => {
    const found: unknown[] = [document.cookie, Object.entries(localStorage), Object.entries(sessionStorage)]
    const readValue = async (value: unknown): Promise<unknown> => {
      if (value instanceof Blob) return value.text()
      if (value instanceof ArrayBuffer || ArrayBuffer.isView(value)) return new Blob([value as ArrayBuffer]).text()
      if (!value || typeof value !== 'object') return value
      return Promise.all(Object.entries(value).map(async ([key, entry]) => [key, await readValue(entry)]))
    }
    for (const { name } of await indexedDB.databases()) {
      const db = await new Promise<IDBDatabase>((resolve, reject) => {
        const request = indexedDB.open(name!)
        request.onsuccess = () => resolve(request.result)
        request.onerror = () => reject(request.error)
      })
      for (const store of db.objectStoreNames) {
        const rows = db.transaction(store).objectStore(store)
        for (const request of [rows.getAllKeys(), rows.getAll()]) {
          await new Promise(resolve => (request.onsuccess = resolve))
          found.push(await readValue(request.result))
        }
      }
      db.close()
    }
    for (const name of await caches.keys()) {
      const cache = await caches.open(name)
      for (const { url } of await cache.keys()) found.push(url, await (await cache.match(url))?.text())
    }
    const readFolder = async (folder: FileSystemDirectoryHandle) => {
      for await (const entry of (folder as any).values()) {
        found.push(entry.name, entry.kind === 'file' ? await (await entry.getFile()).text() : await readFolder(entry))
      }
    }
    await readFolder(await navigator.storage.getDirectory())
    return JSON.stringify(found)
  })
}

describe('in a browser, nothing of a user is left', () => {
  test.each<[end: string, leave: (page: Page, own: string) => Promise<unknown>]>([
    ['who has logged out', (page, own) => inside.signOut(page, own)],
    [
      'who is logged out by the server',
      (_, own) => app.control('POST emit', { type: 'c:li', payload: { userId: own } }),
    ],
    ['whose account is deleted', () => app.control('POST delete-account', { account: 'anna' })],
    ['who has closed the tab', page => page.close()],
    [
      'after a crash, once the app is open again',
      async page => {
        await page.goto('chrome://crash').catch(() => undefined)
        const next = await page.context().newPage()
        await page.close()
        await next.goto('/')
        await next.getByLabel('Username').waitFor()
      },
    ],
  ])('%s', async (_, leave) => {
    const page = await app.open()
    await app.signIn(page, 'anna')
    await doEverything(page, app.idOf('anna'))
    const other = await page.context().newPage()
    await other.goto('/favicon.svg')
    expect(find(await readSite(other), ALL)).toEqual(expect.arrayContaining([sent.content, received.content]))
    await leave(page, app.idOf('anna'))
    await expect.poll(async () => find(await readSite(other), ALL)).toEqual([])
  })
})

describe('on the desktop', () => {
  let dataDir: string
  let shell: Shell
  const start = async () => {
    shell = await startShell({ url: app.url, dataDir, headless: true })
  }
  /** In every byte of databases and files, and in their names. */
  const findStored = async (words: readonly string[] = ALL) => {
    const entries = await readdir(dataDir, { recursive: true, withFileTypes: true })
    const paths = entries.map(entry => join(entry.parentPath, entry.name)).filter(path => !path.includes('profile'))
    const contents = await Promise.all(paths.map(path => readFile(path, 'latin1').catch(() => ''))) // a folder, or gone
    return find([...paths, ...contents].join('\n'), words)
  }

  beforeEach(async () => {
    dataDir = await mkdtemp(join(tmpdir(), 'quorl-nothing-left-'))
    await start()
  })
  afterEach(async () => {
    await shell?.close()
    await rm(dataDir, { recursive: true, force: true })
  })

  test('what is deleted is gone: a message, a chat with its person, the account', async () => {
    const { page } = shell
    await app.signIn(page, 'clara')
    await app.closeIntroduction(page)
    await doEverything(page, app.idOf('clara'))
    await expect.poll(() => findStored()).toEqual(ALL.filter(word => word !== draft.text && word !== draft.file))

    await inside.deleteMessages(page, app.idOf('ben'), false)
    await expect.poll(() => findStored(Object.values(received))).toEqual([])
    await inside.deleteMessages(page, app.idOf('ben'), true)
    await expect.poll(() => findStored([...inMessages, name])).toEqual([])
    await app.control('POST delete-account', { account: 'clara' })
    await expect.poll(() => findStored()).toEqual([])
  })

  test('nothing is left of a guest when the app was simply closed', async () => {
    const own = await enterAsGuest(shell.page, 'Hanna Wurzelbiber')
    await app.closeIntroduction(shell.page)
    await doEverything(shell.page, own)
    await shell.close()
    await start()
    await shell.page.getByLabel('Username').waitFor()
    await expect.poll(() => findStored([...ALL, own, 'Wurzelbiber'])).toEqual([])
  })
})
