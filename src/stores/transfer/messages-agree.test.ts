/*
 * Plays histories, which are lists of people and timed steps, against a test database and expects
 * none of them to end with faults. A history comes from the told table, from the list of lies or
 * from a seed, and goes through `run`; for seeds, `examine` also shortens a faulty one into a
 * report. Without environment variables, the told ones, the lies and twenty seeds are played in
 * this process. With `HISTORIES`, the test starts this same file again in child processes and
 * hands each a range of seeds in `PART`.
 */
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { availableParallelism } from 'node:os'
import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import { TEST_ENGINES } from 'src/storage/engine/test-engines'
import { createDatabasePool } from 'src/storage/test-database'
import { type History, makeHistory, play, shorten } from './test-history'
import { LIES } from './test-lies'
import { type Beginning, type Content, makeContents } from './test-people'

/**
 * People do anything at all with their messages and devices, and in the end everybody agrees on what was written. To
 * play many histories on all cores, and see what is wrong in as few steps as possible:
 *
 *     HISTORIES=10000 npx vitest run src/stores/transfer/messages-agree.test.ts
 *
 * `SEED` is the first one: the same seed is the same history. `KINDS=write,stop` leaves only such steps.
 */
const { HISTORIES, SEED, KINDS, PART } = process.env

/** Played in each run: these, and so many by chance. */
const SEEDS = [0, 1, 2, 3, 4, 5, 6, 7, 8, 9]
const BY_CHANCE = 10
/**
 * Histories for one child process. A larger part lets more memory pile up before the process ends;
 * a smaller one spends more time on starting processes.
 */
const PART_SIZE = 100

/** What, who, two numbers, and milliseconds afterwards. */
type ToldStep = [name: string, who: number, a: number, b: number, wait: number]
const makeStep = ([name, who, a, b, wait]: ToldStep) => ({ name, who, a, b, wait })

/** Found by chance, where no smaller test shows them. */
const TOLD: [name: string, people: Beginning[], steps: ToldStep[]][] = [
  [
    'the app ends while it notes that a mail has left',
    [
      { devices: 1, favorite: 0, copies: 0, late: 0 },
      { devices: 2, favorite: 0, copies: 2, late: 0 },
    ],
    [
      ['mail', 2, 0, 0, 5000],
      ['end', 2, 1, 0, 60_000],
    ],
  ],
  [
    'what the author of a message has lost, its receiver passes on',
    [
      { devices: 2, favorite: 2, copies: 0, late: 0 },
      { devices: 1, favorite: 0, copies: 0, late: 0 },
      { devices: 1, favorite: 0, copies: 0, late: 0 },
    ],
    [
      ['disk', 3, 0, 0, 0],
      ['write', 1, 1, 24, 5000],
      ['lose', 1, 1, 0, 0],
      ['answer', 2, 0, 1, 0],
    ],
  ],
  [
    'what somebody has got, they mail on with its files',
    [
      { devices: 1, favorite: 0, copies: 0, late: 0 },
      { devices: 1, favorite: 0, copies: 0, late: 0 },
    ],
    [
      ['write', 0, 0, 6, 5000],
      ['answer', 1, 0, 3, 60_000],
    ],
  ],
  [
    'somebody is away for longer than messages wait',
    [
      { devices: 1, favorite: 0, copies: 0, late: 0 },
      { devices: 1, favorite: 0, copies: 0, late: 0 },
    ],
    [
      ['switchOff', 1, 1, 0, 0],
      ['write', 0, 0, 0, 1000],
      ['days', 0, 3, 0, 0],
    ],
  ],
  [
    'an own computer that keeps copies is off over the holidays',
    [
      { devices: 1, favorite: 0, copies: 0, late: 0 },
      { devices: 2, favorite: 0, copies: 2, late: 0 },
    ],
    [
      ['switchOff', 2, 1, 0, 0],
      ['write', 0, 0, 0, 5000],
      ['days', 0, 3, 0, 0],
      ['write', 1, 0, 3, 600_000],
      ['days', 0, 3, 0, 0],
      ['end', 1, 0, 0, 0],
      ['write', 0, 0, 0, 600_000],
    ],
  ],
  [
    'another device becomes the favourite, and then a third one, while a message waits',
    [
      { devices: 3, favorite: 0, copies: 2, late: 0 },
      { devices: 2, favorite: 1, copies: 3, late: 7 },
    ],
    [
      ['write', 0, 885, 79, 0],
      ['favorite', 56, 0, 0, 60_000],
      ['mail', 28, 104, 598, 5000],
      ['favorite', 55, 0, 0, 1000],
    ],
  ],
  ...(['gets', 'sends'] as const).map((does, who): (typeof TOLD)[0] => [
    `a phone is put away in the middle of a file that it ${does}`,
    [
      { devices: 1, favorite: 0, copies: 0, late: 0 },
      { devices: 1, favorite: 0, copies: 0, late: 0 },
    ],
    [
      ['slow', 0, 0, 0, 0],
      ['write', 0, 0, 6, 5000],
      ['putAway', 1 - who, 0, 0, 10 * 60_000],
      ['choose', 1 - who, 0, 0, 60_000],
    ],
  ]),
]

/** The last of three people has a changed app; all write and answer. */
const tellLies = (lie: number): History => {
  // The first message is written before the app changes, so the lie meets people who already share
  // something; two more messages and two answers follow it.
  const steps: ToldStep[] = [
    ['write', 0, 2, 6, 5000],
    ['lie', 2, lie, 0, 0],
    ['write', 3, 2, 0, 5000],
    ['answer', 3, 1, 0, 5000],
    ['answer', 1, 0, 0, 5000],
    ['write', 0, 2, 0, 5000],
  ]
  const person = { devices: 1, favorite: 0, copies: 0, late: 0 }
  // The person in the middle has two devices, so agreement is also needed between devices of one
  // user.
  return { people: [person, { ...person, devices: 2, copies: 2 }, person], steps: steps.map(makeStep) }
}

let engine: Awaited<ReturnType<(typeof TEST_ENGINES)[0]['start']>>
let databases: ReturnType<typeof createDatabasePool>
let contents: Content[]
beforeAll(async () => {
  // The pool needs the running engine's `sqlite`. Engine, pool and contents are made once and
  // shared by all histories that this process plays.
  engine = await TEST_ENGINES[0].start()
  databases = createDatabasePool(engine.sqlite)
  contents = await makeContents()
})
afterAll(() => engine.end())

function run(history: History) {
  // Silenced, because the verdict comes from the faults that `play` returns and not from what is
  // logged on the way.
  vi.spyOn(console, 'error').mockReturnValue()
  vi.spyOn(console, 'warn').mockReturnValue()
  return play(history, databases, contents)
}

/** Nothing, or what is wrong and how it comes to it. */
async function examine(seed: number): Promise<string> {
  // The history depends on the kinds as well as on the seed: to see a fault again, give the same
  // `KINDS` along with the reported `SEED`.
  const history = makeHistory(seed, KINDS?.split(','))
  if (!(await run(history)).faults.length) return ''
  // `shorten` gets `run` itself, so that it can play shorter variants. The report shows the faults
  // of the shortened history, not those of the first run.
  const { faults, told } = await shorten(history, run)
  return [`SEED=${seed}`, ...faults, ...told.map(line => `    ${line}`)].join('\n')
}

/** Each process plays some of them, and gives its memory back. */
async function examineInParts(first: number, end: number) {
  // The path from `src/` on tells the child's vitest to run this file alone. It is relative, as is
  // the path to vitest, so the run has to start in the project's root.
  const [file] = expect.getState().testPath!.match(/src\/.*/)!
  let next = first
  let faulty = 0
  const work = async () => {
    while (next < end) {
      // The child inherits `HISTORIES` too, which is what switches on the same test there; `PART`
      // then makes it play instead of starting more processes. With `SEED=1000` and
      // `HISTORIES=250` the parts are "1000 1100", "1100 1200" and "1200 1250", the end being
      // exclusive.
      const env = { ...process.env, PART: `${next} ${Math.min(next + PART_SIZE, end)}` }
      // Moved on before the first `await`: the workers share `next`, and otherwise two of them
      // would take the same part.
      next += PART_SIZE
      const child = spawn('node', ['node_modules/vitest/vitest.mjs', 'run', file], { env, stdio: 'inherit' })
      if ((await once(child, 'exit'))[0]) faulty++
    }
  }
  // One worker for each available core, and each waits for its child before it takes another part.
  await Promise.all(Array.from({ length: availableParallelism() }, work))
  expect(faulty).toBe(0)
}

// Environment variables are strings, so `SEED=0` counts as set here: whoever asks for one seed
// gets that history alone.
it.skipIf(HISTORIES || SEED).each(TOLD)('%s, and everybody agrees', async (_, people, steps) => {
  expect(await run({ people, steps: steps.map(makeStep) })).toMatchObject({ faults: [] })
})

// The name fills the title, and the index tells `tellLies` which lie to use.
it.skipIf(HISTORIES || SEED).each(LIES.map(({ name }, i) => [name, i] as const))(
  'somebody has a changed app, which %s, and all others agree',
  async (_, i) => expect(await run(tellLies(i))).toMatchObject({ faults: [] }),
)

it.skipIf(HISTORIES)('whatever people do, in the end everybody agrees', { timeout: 600_000 }, async () => {
  const byChance = Array.from({ length: BY_CHANCE }, () => Math.floor(Math.random() * 1_000_000))
  // Comparing the report with an empty text puts the seed, the faults and the steps into the
  // failure message. The loop ends at the first faulty seed.
  for (const seed of SEED ? [Number(SEED)] : [...SEEDS, ...byChance]) expect(await examine(seed)).toBe('')
})

// A timeout of 0 means no limit, since the duration depends on how many histories are asked for.
it.runIf(HISTORIES)('in many histories', { timeout: 0 }, async () => {
  const start = Number(SEED ?? 0)
  if (!PART) return examineInParts(start, start + Number(HISTORIES))
  const [first, end] = PART.split(' ').map(Number)
  const reports: string[] = []
  for (let seed = first; seed < end; seed++) reports.push(await examine(seed))
  const faults = reports.filter(Boolean)
  process.stdout.write(`${first} to ${end - 1}: ${faults.join('\n') || 'fine'}\n`)
  // This failure gives the child its nonzero exit code, which the parent counts in `faulty`. All
  // seeds of the part have been played by then, so one fault doesn't hide the next.
  expect(faults).toEqual([])
})
