/*
 * Checks what people are told before they leave with unsent work, and what remains on the disk
 * afterwards. The browser test signs out twice, once with nothing to lose and once with waiting
 * messages and a draft. The desktop test starts and stops the shell several times over one
 * temporary data folder, which carries the state from each start to the next. It compares the
 * files there after a quit, after the tidying of a new start, and after the account is deleted.
 */
import { mkdir, mkdtemp, readdir, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import type { Shell } from '../shell/start.ts'
import * as inside from './app-inside.ts'
import { setUpApp } from './harness.ts'
import { getField, getTile } from './message-field.ts'
import { startTestShell } from './test-shell.ts'
import { outcomeOf, still } from './waiting.ts'

const app = setUpApp()

async function write(page: Page, to: string, text: string, file?: string) {
  await inside.openChat(page, app.idOf(to))
  await getField(page).click()
  await page.keyboard.type(text)
  if (!file) return
  // The file holds its own name as content, and its type is made up, so that it is handled as a
  // plain attachment.
  const content = { name: file, mimeType: 'application/x-finding', buffer: Buffer.from(file) }
  await page.locator('input[type=file]').setInputFiles([content])
  // The tile shows that the composer has taken the file. Sending or quitting earlier could leave
  // it out.
  await getTile(page, file).waitFor()
}

async function send(page: Page) {
  // The count is that of the chat with ben, so `send` works only after `write` has opened that
  // chat.
  const countMessages = async () => (await inside.readMessages(page, app.idOf('ben'))).length
  const before = await countMessages()
  await page.keyboard.press('Control+Enter')
  // The message has to be stored before the next one is written, or the counts of two messages
  // could mix.
  await vi.waitFor(async () => expect(await countMessages()).toBe(before + 1))
}

const UNSENT = 'Messages that have not been sent and will be lost: '
const DRAFT = 'The message you are writing will be lost.'

test('who signs out in a browser hears what is lost with it', async () => {
  const page = await app.enter('anna')
  const menu = page.getByRole('button', { name: 'Menu' })
  const ask = async () => {
    await menu.click()
    await page.getByRole('button', { name: 'Log out' }).click()
    return page.getByRole('dialog', { name: 'Log out?' })
  }
  // A locator looks anew at each use, so this one also serves for the dialog that the second `ask`
  // opens.
  const dialog = await ask()
  await dialog.waitFor()
  expect(await still(page, () => dialog.innerText())).not.toMatch(/lost/)
  await page.keyboard.press('Escape')
  await menu.click()
  for (const text of ['One', 'Two']) {
    await write(page, 'ben', text)
    await send(page)
  }
  await write(page, 'ben', 'Three')
  await ask()
  // One and Two wait for ben, who never enters, which makes 2. Three was only typed and falls
  // under the draft.
  await dialog.getByText(`${UNSENT}2`).waitFor()
  await dialog.getByText(DRAFT).waitFor()
})

describe('the desktop app', () => {
  let dataDir: string
  let shell: Shell | undefined
  const start = async () => {
    shell = await startTestShell({ url: app.url, dataDir })
    return shell
  }
  /** Of this folder: the files in it and below. */
  const list = async (folder: string) => {
    const entries = await readdir(folder, { recursive: true, withFileTypes: true })
    return entries.filter(entry => entry.isFile()).map(entry => join(entry.parentPath, entry.name))
  }

  beforeEach(async () => {
    dataDir = await mkdtemp(join(tmpdir(), 'quorl-leaving-'))
    const { page } = await start()
    await app.signIn(page, 'clara')
    await app.closeIntroduction(page)
    // This sent attachment is the one file that has to outlast everything until the account goes.
    await write(page, 'ben', 'Sent', 'sent.txt')
    await send(page)
  })
  afterEach(async () => {
    await shell?.close()
    await rm(dataDir, { recursive: true, force: true })
  })

  test('its window asks before it closes over a draft; the next start leaves nothing of that, nor of a deleted account', async () => {
    const id = app.idOf('clara')
    const { page, quit, closed } = shell!
    await write(page, 'ben', 'Draft', 'draft.txt')

    const dialog = page.getByRole('dialog', { name: 'Quit Quorl?' })
    await quit()
    await dialog.getByText(DRAFT).waitFor()
    await expect.poll(() => dialog.innerText()).toContain('Messages wait until you open Quorl again.')
    // Escape keeps the window and the draft, so the same question can be asked again and confirmed
    // with Enter.
    await page.keyboard.press('Escape')
    await dialog.waitFor({ state: 'hidden' })
    await expect.poll(() => getField(page).innerText()).toContain('Draft')
    await quit()
    await dialog.getByText(DRAFT).waitFor()
    await page.keyboard.press('Enter')
    // The folder is read only once the app has ended, since it may still write until then.
    await closed

    const [env] = await readdir(join(dataDir, 'QUORL'))
    const userDir = join(dataDir, 'QUORL', env, id)
    const listStored = async () => {
      // Cutting off the user folder leaves paths that begin with a separator, which the dot in the
      // pattern matches on every platform.
      const paths = (await list(userDir)).map(path => path.slice(userDir.length))
      return paths.filter(path => /^.(files|temp)/.test(path))
    }
    // Sorting puts the sent file under `files` ahead of the draft's under `temp`. Anything beyond
    // the two lands in `others` and fails.
    const [kept, draft, ...others] = (await outcomeOf(listStored())).sort() // nobody writes while the app is closed
    expect([kept, draft, others]).toEqual([expect.stringMatching('files'), expect.stringMatching('editorFiles'), []])
    // As if the app had ended while it stored or deleted a message, or received one.
    for (const stray of [`${kept}0`, '/files/2020-01-01/old', '/files/2020-01-01/old-thumb', '/temp/segments/half/0']) {
      await mkdir(join(userDir, stray, '..'), { recursive: true })
      await writeFile(join(userDir, stray), 'stray')
    }

    await inside.waitUntilTidied((await start()).page)
    await expect.poll(listStored).toEqual([kept])

    /** Files that belong to the account by their folder or their name. */
    const countOwn = async () => (await list(dataDir)).filter(path => path.includes(id)).length
    await inside.signOut(shell!.page, id)
    await shell!.close()
    // Signing out alone leaves files of the account behind. This also proves that the zero at the
    // end isn't reached for want of files.
    await expect.poll(countOwn).toBeGreaterThan(2)

    // The account goes while the app is closed, so the next start has to find that out by itself.
    await app.control('POST delete-account', { account: 'clara' })
    await start()
    await expect.poll(countOwn, { timeout: 20_000 }).toBe(0)
  })
})
