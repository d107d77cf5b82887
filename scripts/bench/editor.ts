/*
 * Measures how soon a user can write in a chat and how long the page is busy with each key.
 * Opening is given as a ratio: openBareComponent times the editing component on an empty page,
 * openChat times the app from the click on a chat, and both stop once a typed letter is in the
 * text. For the keys, a long draft with files is filled through the stores, then pressKeys types
 * into it and gathers the time of the event handlers.
 */
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import type { Browser, Page } from 'playwright-core'
import { serveBuiltApp } from '../../server/app.ts'
import type { Measurements } from '../bench.ts'
import { median } from '../median.ts'
import { samplePeople } from '../sample-people.ts'
import { withSignedInPage } from '../signed-in-page.ts'

const RUNS = 5
const KEYS = 200
const CHARACTERS = 10_000
const TILES = 30

/** Milliseconds from the first request for the editing component, as its makers ship it, until it takes letters. */
async function openBareComponent(browser: Browser): Promise<number> {
  const component = await serveBuiltApp('node_modules/hugerte')
  // The bare page and the component's files must share one server, since the script is asked for
  // by a path on the page's own origin.
  const server = createServer((request, response) => {
    if (request.url !== '/') return void component(request, response)
    response.setHeader('Content-Type', 'text/html')
    response.end('<!DOCTYPE html><textarea></textarea>')
  })
  await new Promise<void>(resolve => server.listen(0, '127.0.0.1', resolve))
  const page = await browser.newPage({ viewport: PHONE })
  try {
    await page.goto(`http://127.0.0.1:${(server.address() as AddressInfo).port}/`)
    return await page.evaluate(async () => {
      // The clock starts once the empty page is loaded, so it covers the script, the setup and the
      // first letter.
      const start = performance.now()
      const script = Object.assign(document.createElement('script'), { src: '/hugerte.min.js' })
      await new Promise(resolve => {
        script.onload = resolve
        document.head.append(script)
      })
      const { hugerte } = globalThis as unknown as { hugerte: typeof import('hugerte').default }
      const [editor] = await hugerte.init({ selector: 'textarea', suffix: '.min' })
      editor.focus()
      editor.getDoc().execCommand('insertText', false, 'x')
      if (!editor.getContent().includes('x')) throw new Error('It takes no letters')
      return performance.now() - start
    })
  } finally {
    await page.close()
    server.close()
  }
}

/**
 * Used further up, which works because that function is not called before the whole module has
 * run.
 */
const PHONE = { width: 400, height: 800 }

/** The same from a press on a chat, in a window in which no chat was open before. */
const openChat = (page: Page) =>
  page.evaluate(async () => {
    const row = document.querySelector<HTMLElement>('[role=listitem]')!
    const start = performance.now()
    ;(row.firstElementChild as HTMLElement).click()
    for (;;) {
      const text = document.querySelector<HTMLIFrameElement>('#scrollableChat iframe')?.contentDocument
      const { editorStore } = root!.sessionsStore.cActiveSession!
      // An editable frame is not enough: the store must also hold its editor. If the letter does
      // not show up in the text, the loop tries again in the next frame, for up to 20 seconds.
      if (text?.body?.isContentEditable && editorStore.oEditor) {
        editorStore.oEditor.focus()
        text.execCommand('insertText', false, 'x')
        if (text.body.textContent!.includes('x')) return performance.now() - start
      }
      if (performance.now() - start > 20_000) throw new Error('Nobody can write')
      await measureFrame()
    }
  })

/** The milliseconds that the handlers of each key's events take, from its press to its release. */
async function pressKeys(page: Page): Promise<number[]> {
  const text = page.frameLocator('#scrollableChat iframe').getByRole('textbox')
  await text.click()
  // Puts the caret at the start of the draft, so that all the text and files come after it. The
  // listeners are added later, so these keys are not counted.
  await page.keyboard.press('Control+Home')
  await text.evaluate(({ ownerDocument }) => {
    const view = ownerDocument.defaultView!
    const times: number[] = []
    let start = 0
    // The window hears of an event before everybody else, and after.
    for (const type of ['keydown', 'keypress', 'beforeinput', 'input', 'keyup']) {
      // Capturing on the window sets the clock before other handlers run, and the listener below
      // reads it after the event has bubbled up. A keydown opens a new entry and the other events
      // add to it: 2 ms for keydown, 1 for beforeinput and 3 for input make 6 ms for that key.
      // What the browser does between the events is left out.
      view.addEventListener(type, () => (start = performance.now()), true)
      view.addEventListener(type, () => {
        if (type === 'keydown') times.push(0)
        times[times.length - 1] += performance.now() - start
      })
    }
    Object.assign(view, { times })
  })
  // Every seventh key is a space, beginning with the first, so words of six letters come about.
  for (let i = 0; i < KEYS; i++) await page.keyboard.press(i % 7 ? 'a' : ' ')
  return text.evaluate(({ ownerDocument }) => (ownerDocument.defaultView as unknown as { times: number[] }).times)
}

export default {
  /** How much longer it takes than the bare component on an empty page. */
  'editor-open': async () => {
    const ratios: number[] = []
    for (let run = 0; run < RUNS; run++) {
      const ratio = await withSignedInPage(async page => {
        // Taken in the same browser right before the app's own time, so that the speed of the
        // machine largely cancels out. Each run signs in anew because openChat needs a window
        // without an earlier chat.
        const bare = await openBareComponent(page.context().browser()!)
        await page.evaluate(
          async statements => {
            const { db, contactBooksManagerStore } = root!.sessionsStore.cActiveSession!
            await db.executeTransaction('sample', statements)
            await contactBooksManagerStore.initializeChats()
          },
          samplePeople(3, 'none'),
        )
        await page.locator('[role=listitem]').first().waitFor()
        return (await openChat(page)) / bare
      }, PHONE)
      ratios.push(ratio)
    }
    return { value: median(ratios), unit: 'times' }
  },

  /** The slowest keys but for one in twenty, in a long draft with many files. */
  'editor-key': () =>
    withSignedInPage(async page => {
      await page.evaluate(
        async ([characters, tiles]) => {
          const { editorStore, selectionStore } = root!.sessionsStore.cActiveSession!
          selectionStore.activateSelfMode()
          const words = 'Findings of today. '
          // The text is repeated a little too often and then cut. 10,000 characters over 30 tiles
          // are 333 each; at 19 characters a sentence, 18 repeats give 342, which slice shortens
          // to 333.
          const paragraph = words.repeat(characters / tiles / words.length + 1).slice(0, characters / tiles)
          const file = new File(['finding'], 'finding.txt', { type: 'text/plain' })
          for (let i = 0; i < tiles; i++) {
            editorStore.insertContent(`<p>${paragraph}</p>`)
            // Awaited one by one, so that a file is added before the next paragraph goes in.
            await editorStore._editorFilesStore.addFiles([{ blob: file, name: file.name }])
          }
        },
        [CHARACTERS, TILES],
      )
      const times = (await pressKeys(page)).toSorted((a, b) => a - b)
      // With 200 times in rising order this is index 190, so nine keys were slower.
      return { value: times[Math.floor(times.length * 0.95)], unit: 'ms' }
    }),
} satisfies Measurements
