/*
 * Makes a large account once, keeps it on disk and puts it into a freshly signed-in desktop shell
 * at each call. SQL statements that count for themselves fill the database, while `writeFiles`
 * lays out empty files by the same arithmetic, so rows and files have to change together.
 * `openAccount` starts the server first, because the id of its demo account goes into both. After
 * a real sign-in, the shell is closed and its main database replaced by a copy of the large one.
 */
import { createHash } from 'node:crypto'
import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { copyFile, readdir, rename, rm } from 'node:fs/promises'
import { join } from 'node:path'
import { createNativeEngine } from '../shell/sqlite/index.ts'
import { startShell } from '../shell/start.ts'
import { startServer } from '../server/start.ts'
import { serveBuiltApp } from '../server/app.ts'
import { PRIVATE_DB_SCHEMA } from '../src/storage/main-schema.ts'
import { BUILD_CONFIG } from '../src/core/environment/build-config.ts'
import { buildApp, DIST } from './build.ts'
import { samplePeople } from './sample-people.ts'
import { sendLogin, solveCaptcha } from './sign-in.ts'
import { DEMO_PASSWORD } from './test-app.ts'

/** Beside the builds: made once, and anew when this file or the tables have changed. */
const FOLDER = '.build/five-years'
/**
 * Spread evenly over the days, messages are 1826 * 86,400,000 / 180,000 = 876,480 ms apart, a
 * little under 15 minutes.
 */
const MESSAGES = 180_000
export const CHATS = 20_000
/**
 * 6,000 more than there are messages: the numbers wrap round, and messages 2 to 6001 get a second
 * file.
 */
const FILES = 186_000
/**
 * Five times 365 and the leap day of 2024.
 */
const DAYS = 1826

const name = createHash('sha256')
  .update(readFileSync(import.meta.filename))
  .update(JSON.stringify(PRIVATE_DB_SCHEMA.withSearch))
  .digest('hex')

const number = (last: number) =>
  `WITH RECURSIVE number (i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM number WHERE i < ${last})`
/**
 * 7919 and 20,000 have no common factor, so 20,000 messages in a row reach each chat once: message
 * 1 is in chat 7919, message 3 in chat 3757.
 */
const PARTNER = `printf('3%015d', i * 7919 % ${CHATS})`
const START = Date.UTC(2021, 11, 31)
const DAY = 86_400_000
/**
 * An expression in SQL that reads `i` of the counting query. The search table gets it back by
 * cutting 3 characters off the front of `eHtml` and 4 off its end, so the tags around it can't
 * change alone.
 */
const TEXT = `'The finding of patient ' || i || ' is attached, please have a look at the examination of the '
  || (i % 31 + 1) || 'th before the next visit. The blood pressure was ' || (100 + i % 80) || ' in the morning.'`

/** A third of the messages are the user's own, of the others nearly all are unread. With those of `samplePeople` it's 200,000. */
const messagesOf = (me: string) => [
  `INSERT INTO Message (id, type, senderId, createdAt, savedAt, draft, read, eHtml, eSize) ${number(MESSAGES)}
    SELECT printf('00000000-0000-4000-8000-%012x', i), 'Editor', iif(i % 3, ${PARTNER}, NULL),
      ${START} + i * ${Math.floor((DAYS * DAY) / MESSAGES)}, ${START} + i * ${Math.floor((DAYS * DAY) / MESSAGES)},
      0, i % 3 = 0 OR i % 90 = 1, '<p>' || ${TEXT} || '</p>', 300 FROM number`,
  `INSERT INTO MessageReceiver (listType, messageId, contactId, deliverTime) ${number(MESSAGES)}
    SELECT 'to', printf('00000000-0000-4000-8000-%012x', i), iif(i % 3, '${me}', ${PARTNER}), ${START} + i FROM number`,
  `INSERT INTO File (messageId, id, type, name, size, dir, hash, thumb) ${number(FILES)}
    SELECT printf('00000000-0000-4000-8000-%012x', i % ${MESSAGES} + 1), printf('10000000-0000-4000-8000-%012x', i),
      'image/png', 'x-ray-' || i || '.png', 0, date('2021-12-31', (i % ${DAYS}) || ' days'), printf('%064x', i), 0
    FROM number`,
  `INSERT INTO MessageFts (rowid, id, text) SELECT rowid, id, substr(eHtml, 4, length(eHtml) - 7) FROM Message
    WHERE type = 'Editor'`,
  `INSERT INTO Setting VALUES ('UserIndexedText', '{"value":true}')`,
]

async function writeDatabase(directory: string, me: string) {
  const engine = createNativeEngine({ directory })
  try {
    await engine.open({ database: 'account', upgrade: PRIVATE_DB_SCHEMA.withSearch })
    const set = [...samplePeople(CHATS, 'none'), ...messagesOf(me).map(statement => ({ statement }))]
    // One transaction for the whole set: if a statement fails, no half-filled account is left in
    // the tables.
    await engine.executeSet({ database: 'account', set, transaction: true })
  } finally {
    await engine.end()
  }
}

function writeFiles(folder: string) {
  for (let day = 0; day < DAYS; day++) {
    const path = join(folder, new Date(START + day * DAY).toISOString().slice(0, 10))
    mkdirSync(path, { recursive: true })
    // Writes the files whose number leaves `day` when divided by `DAYS`, as `dir` has it in the
    // table: file 1 lies in 2022-01-01, file 1826 in 2021-12-31. Numbers start at 1, so day 0
    // begins with 1826; a file 0 would have no row. The name is the row's `hash`, 64 hexadecimal
    // digits.
    for (let i = day || DAYS; i <= FILES; i += DAYS) writeFileSync(join(path, i.toString(16).padStart(64, '0')), '')
  }
}

/**
 * The desktop shell with an account that has been used for five years: 200,000 messages, 20,000 chats, 186,000 files in a
 * folder for each day. Each time as it was made, and just after the first sign-in; `start` opens the app.
 */
export async function openAccount() {
  await buildApp()
  const shellFolder = join(FOLDER, 'shell')
  const mark = join(FOLDER, name)
  const isMade = existsSync(mark)
  if (!isMade) await rm(FOLDER, { recursive: true, force: true })
  mkdirSync(FOLDER, { recursive: true })
  const server = await startServer({
    port: 0,
    dataDir: join(FOLDER, 'server'),
    demoPassword: DEMO_PASSWORD,
    development: true,
    specialAccounts: true,
    handlers: [await serveBuiltApp(DIST)],
  })
  const { id, username } = server.demoAccounts[0]
  const databases = join(shellFolder, 'databases')
  if (!isMade) {
    console.error('Making an account of five years …')
    await writeDatabase(join(FOLDER, 'account'), id)
    writeFiles(join(shellFolder, 'QUORL', BUILD_CONFIG.ENV, id, 'files'))
    // Written last: if making the account breaks off, the mark is missing and the next run starts
    // over.
    writeFileSync(mark, '')
  }
  const start = () => startShell({ url: server.url, dataDir: shellFolder, headless: true })
  // What an earlier run left of its sign-in goes; the many files, which are slow to write, stay.
  for (const part of ['databases', 'profile']) await rm(join(shellFolder, part), { recursive: true, force: true })
  const shell = await start()
  const { page } = shell
  await page.evaluate(() => localStorage.setItem('SkipIntro', '1'))
  await sendLogin(page, username, DEMO_PASSWORD)
  await solveCaptcha(page, server.url)
  await page.waitForFunction(() => globalThis.root?.sessionsStore.cActiveSession?.communicationStore.oIsInitialized)
  // By the saved login the next start finds the account.
  await page.evaluate(async () => {
    const { Setting } = root!.publicDb
    while (!(await Setting.read.single('Haystacks'))) await new Promise(done => setTimeout(done, 50))
  })
  // The shell must have let go of its database before another is put in its place.
  await shell.close()
  const main = (await readdir(databases)).find(file => file.endsWith(`${id}-main.db`))!
  // Copied and not moved, since later runs need the original. The rename within one folder then
  // swaps in a complete file.
  await copyFile(join(FOLDER, 'account', 'account.db'), join(databases, 'draft'))
  await rename(join(databases, 'draft'), join(databases, main))
  return { start, close: () => server.close() }
}
