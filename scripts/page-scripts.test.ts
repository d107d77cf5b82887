/*
 * Runs the plain scripts of the public folder outside a browser and checks what they do to a page.
 * Each test builds just the globals its script needs, and `run` executes the source in a fresh
 * context with these. What the script did is then read from the same objects: elements it filled,
 * a listener it registered, calls it made or a logger it left on `window`.
 */
import { readFileSync } from 'node:fs'
import { createContext, runInContext } from 'node:vm'
import { expect, test, vi } from 'vitest'

const run = (file: string, page: object) => {
  runInContext(readFileSync(new URL(`../public/${file}`, import.meta.url), 'utf8'), createContext(page))
  return page
}

type Failure = { error: Error | null }

function greet(language: string) {
  const elements: Record<string, { textContent?: string; lang?: string; dataset: { failure?: string } }> = {
    title: { dataset: {} },
    text: { dataset: {} },
    dashboard: { dataset: {} },
  }
  // Only selectors of the form `#dashboard .title` are understood: the prefix is cut off and the
  // rest is the key in `elements`. Any other selector finds nothing.
  const document = {
    querySelector: (selector: string) => elements[selector.replace('#dashboard .', '')],
    getElementById: (id: string) => elements[id],
  }
  // Replaced when the script registers its listener; until then a call does nothing.
  let fail: (failure: Failure) => void = () => {}
  const window = { addEventListener: (_: 'error', listener: typeof fail) => void (fail = listener) }
  run('splash.js', { document, window, navigator: { language } })
  // Has to be read before the first failure, as the script writes to these same objects.
  const { textContent: text = '' } = elements.text
  fail({ error: null }) // a picture that is missing, for example
  const isKept = elements.text.textContent === text
  fail({ error: new SyntaxError('Unexpected token') })
  return {
    language: elements.dashboard.lang,
    title: elements.title.textContent,
    text: isKept ? text : '',
    tooOld: elements.text.textContent,
    failure: elements.text.dataset.failure,
  }
}

// The region can outweigh the language: `fr-CH` gives German and `en-CA` French. The `ca` in
// `en-u-ca-gregory` belongs to an extension and must not be taken for Canada, so English stays.
// Unlisted languages and an empty tag end in English too.
test.each([
  ['de-DE', 'de'],
  ['de', 'de'],
  ['de-AT', 'de'],
  ['fr-CH', 'de'],
  ['it-CH', 'de'],
  ['en-CA', 'fr'],
  ['ar', 'ar'],
  ['ar-EG', 'ar'],
  ['es-AR', 'es'],
  ['es-419', 'es'],
  ['en-US', 'en'],
  ['ko-KR', 'en'],
  ['', 'en'],
  ['kk-Cyrl-KZ', 'ru'],
  ['JA-jp', 'ja'],
  ['en-US-u-ca-gregory', 'en'],
  ['en-u-ca-gregory', 'en'],
])('the splash greets a browser set to "%s" in "%s"', (tag, language) => {
  expect(greet(tag).language).toBe(language)
})

test('each language has a greeting and a statement of its own', () => {
  // The order counts: the title checked last is that of the second entry, `de`.
  const greetings = ['en', 'de', 'es', 'ru', 'fr', 'it', 'ja', 'pt', 'tr', 'ar'].map(greet)
  expect(new Set(greetings.map(greeting => greeting.title)).size).toBe(10)
  expect(new Set(greetings.map(greeting => greeting.text)).size).toBe(10)
  expect(new Set(greetings.map(greeting => greeting.failure)).size).toBe(10)
  expect(new Set(greetings.map(greeting => greeting.tooOld)).size).toBe(10)
  expect(greetings[1].title).toBe('Danke für Ihren Besuch bei Quorl!')
})

test.each([
  ['Array.prototype.at URL.canParse', []],
  ['Array.prototype.at URL.isNowhere', ['<script src="/assets/fallbacks.js"></script>']],
])('what older browsers lack is loaded where something is missing: %s', (needs, written) => {
  const write = vi.fn<(html: string) => void>()
  const document = {
    currentScript: { dataset: { needs, fallbacks: '/assets/fallbacks.js' } },
    // With no splash to be found the script has to stop after the fallbacks: there is no
    // `navigator` here, and `window` has no `addEventListener`.
    querySelector: () => null,
    write,
  }
  run('splash.js', { document, window: { Array, URL } })
  // Flattening turns the calls into a plain list of the written strings, which is empty if nothing
  // was written.
  expect(write.mock.calls.flat()).toEqual(written)
})

test('a page without the splash stays as it is', () => {
  expect(() =>
    run('splash.js', { document: { querySelector: () => null }, navigator: { language: 'de' } }),
  ).not.toThrow()
})

test('the start-up logger keeps the time between steps, and the total at the first frame', () => {
  // Six readings serve five entries, so loading the script takes the first two. Readings are
  // rounded before they are subtracted: 112.6 and 100.4 become 113 and 100, which gives 13, where
  // rounding the difference of 12.2 would give 12. The total stays 0 until `root.render`, then is
  // 250 − 100 = 150, and 300 − 100 = 200 after the second.
  const times = [100.4, 100.4, 112.6, 112.6, 250, 300]
  const window: { INIT_LOGGER?: typeof globalThis.INIT_LOGGER } = {}
  run('init-logger.js', { window, performance: { now: () => times.shift() } })
  const logger = window.INIT_LOGGER!
  logger.log('js start')
  logger.log('createRoot')
  expect(logger.total).toBe(0)
  logger.log('root.render')
  expect(logger.total).toBe(150)
  logger.log('root.render')
  expect(logger.total).toBe(200)
  expect(logger.logs).toEqual([
    { action: 'START', delta: 0 },
    { action: 'js start', delta: 13 },
    { action: 'createRoot', delta: 0 },
    { action: 'root.render', delta: 137 },
    { action: 'root.render', delta: 50 },
  ])
})
