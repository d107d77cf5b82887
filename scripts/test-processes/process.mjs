import { readFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import { basename, join } from 'node:path'
import { init, runBaseTests, setupEnvironment } from 'vitest/worker'
import { Traces } from './traces.mjs'

// Runs one test file after another, each with modules and a page of its own. The arguments: where the libraries are, and
// which of them pages are made of.
const [libraries, ...lasting] = process.argv.slice(2)

const send = process.send.bind(process)
const exit = process.exit.bind(process)
process.on('disconnect', () => exit())

const traces = new Traces()
traces.follow('globalThis', globalThis)
const require = createRequire(import.meta.url)
const SPIED = 'buffer child_process crypto events fs http https net os path timers util'
for (const name of SPIED.split(' ')) traces.follow(name, require(name))
for (const name of lasting) traces.follow(name, await import(join(libraries, `${name}.mjs`)))

let place = ''
const findPlace = () => `${process.cwd()} ${process.umask()}`

/** By now the test runner has set up all that it keeps, and nothing of a test has run. */
function noteProcess() {
  if (place) return
  place = findPlace()
  traces.note('console', console)
  traces.note('packages', require.cache)
  traces.note('process', process)
  traces.note('process.env', process.env)
  traces.note('process._events', process._events)
}

/** A package that Node itself has loaded can't be loaded anew. */
let hasLoadedPackage = false

const isLibrary = id => /\/test-libraries-\w+\/(?!happy-dom)/.test(id)
const readLibrary = url => {
  const file = join(libraries, basename(url))
  return { code: readFileSync(`${file}.ready`, 'utf8'), file, id: file, url, invalidate: false }
}

/** As the test runner's own, which keeps what it has fetched for later files: only what that makes is new. */
const watch = rpc =>
  new Proxy(rpc, {
    get(target, name) {
      if (name !== 'fetch') return target[name]
      return async (id, ...rest) => {
        noteProcess()
        if (isLibrary(id)) return readLibrary(id)
        const module = await target.fetch(id, ...rest)
        if (module.externalize?.includes('/node_modules/')) hasLoadedPackage = true
        return module
      }
    },
  })

const MAX_MEMORY = 700e6

/** Answers as soon as Node would end the process because nothing in it goes on. */
function answerAtRest() {
  process.once('beforeExit', () => {
    process.channel.ref()
    const isClean = !traces.remove().length && findPlace() === place && !questions.size
    send({ isAsNew: isClean && !hasLoadedPackage && process.memoryUsage.rss() < MAX_MEMORY })
  })
  process.channel.unref()
}

/** What the test runner has not answered yet: it waits for that at the end of the next file, too. */
const questions = new Set()

let listeners = []
process.on('message', message => {
  questions.delete(message.i)
  if (message === 'is as new?') return answerAtRest()
  if (message.type === 'start') listeners.length = 1 // the others were those of the last file
  for (const listener of [...listeners]) listener(message)
})

const run = method => (state, spans) => {
  state.rpc = watch(state.rpc)
  return runBaseTests(method, state, spans)
}
init({
  post: message => {
    if (message.t === 'q' && message.i) questions.add(message.i)
    send(message)
  },
  on: listener => listeners.push(listener),
  off: listener => {
    listeners = listeners.filter(other => other !== listener)
  },
  setup: setupEnvironment,
  runTests: run('run'),
  collectTests: run('collect'),
})
