/*
 * Drives the gallery of interface parts in a real browser and checks how they answer to mouse,
 * keys, narrow windows, colour themes and forced colours. The tests share one browser page, so the
 * hooks around each reset its size, collect its errors and lead it away afterwards. Each test
 * opens the gallery with a query that picks what to show, acts on it, and reads the answers that
 * the gallery writes into its outputs. Functions given to `page.evaluate` run in the page and see
 * only what is passed to them.
 */
import type { Locator, Page } from 'playwright-core'
import { afterAll, afterEach, beforeAll, beforeEach, expect, onTestFinished, test } from 'vitest'
import { provideQuickest } from '../scripts/chromium.ts'
import { startTestGallery } from '../scripts/test-gallery.ts'
import { findBarriers } from './barriers.ts'
import { readStillBox, still } from './waiting.ts'

let gallery: Awaited<ReturnType<typeof startTestGallery>>
let page: Page
let problems: string[]
let announced: RegExp | undefined

beforeAll(async () => {
  gallery = await startTestGallery(provideQuickest())
  page = await gallery.browser.newPage()
  // The listeners stay on the shared page for good and write to whichever array `problems` holds,
  // so replacing it before each test is enough to start afresh.
  page.on('pageerror', error => problems.push(String(error)))
  page.on('console', message => message.type() === 'error' && problems.push(message.text()))
})
afterAll(() => gallery?.close())

// The gallery stores nothing: each test opens it anew, in the same page.
beforeEach(async () => {
  await page.setViewportSize({ width: 1440, height: 700 })
  problems = []
  announced = undefined
})
afterEach(async () => {
  await page.goto(`${gallery.url}favicon.svg`) // an empty page would cost a new process each time
  await page.mouse.move(0, 0)
  // An error in the page fails the test even if all its expectations held. A test that provokes
  // errors on purpose names them in `announced`, and only those are let through.
  const unexpected = problems.filter(problem => !announced?.test(problem))
  if (unexpected.length) throw new Error(unexpected.join('\n'))
})

async function open(query: string) {
  await page.goto(`${gallery.url}?${query}`)
  await page.waitForSelector('main')
}

const opener = (name: string) => page.getByRole('button', { name, exact: true })
/**
 * Buttons without a label of their own are known by their text, so the label comes first and the
 * text is the fallback.
 */
const readFocus = () => page.evaluate(() => document.activeElement?.ariaLabel ?? document.activeElement?.textContent)
/** Faster than any hand, keys would reach what the one before has yet to leave. */
async function press(...keys: [key: string, focused: string][]) {
  for (const [key, focused] of keys) {
    await page.keyboard.press(key)
    await expect.poll(readFocus, { message: key }).toBe(focused)
  }
}
const answers = (name: string) => page.locator(`output[aria-label="${name}"]`).textContent()

test('a dialog leaves by a press on the overlay, not by one that began inside, nor by the second one on its opener', async () => {
  await open('only=dialogs')
  // The second click comes when the dialog may already lie over the button. It must neither close
  // the dialog nor count as an answer.
  await opener('Question').dblclick()
  const dialog = page.getByRole('dialog', { name: 'Delete this message?' }).last()
  const box = await readStillBox(dialog)
  await page.mouse.move(box.x + 40, box.y + 40)
  // The button goes down inside the dialog and up over the overlay. A browser then sends the click
  // to an ancestor of both, so a handler that looks at the click alone would take this for a press
  // on the overlay.
  await page.mouse.down()
  await page.mouse.move(20, 400)
  await page.mouse.up()
  // Polling for an empty answer would pass at the first look, before a wrong answer had time to
  // come. Hence the reading has to come from `still`.
  expect(await still(page, () => answers('Question'))).toBe('')
  await page.mouse.click(20, 400)
  await expect.poll(() => answers('Question')).toBe('cancelled')
})

test('the keys answer a dialog once, and the focus returns to what opened it', async () => {
  await open('only=dialogs')
  await opener('Question').focus()
  await page.keyboard.press('Enter')
  await page.keyboard.press('Tab')
  await expect.poll(() => page.evaluate(() => document.activeElement?.getAttribute('aria-label'))).toBe('Cancel')
  // Enter on the focused button must give its own answer, cancelled, and not also confirm the
  // dialog as a whole.
  await page.keyboard.press('Enter')
  await expect.poll(() => answers('Question')).toBe('cancelled')
  await expect.poll(() => page.evaluate(() => document.activeElement?.textContent)).toBe('Question')

  await opener('Ask for a text').click()
  // The field opens with a text in it. With the caret at its end, `Nodule ` and `8 mm ` become
  // `Nodule 8 mm `, and the space at the end must survive.
  await page.keyboard.press('End')
  await page.keyboard.type('8 mm ')
  await page.keyboard.press('Enter')
  await expect.poll(() => answers('Text')).toBe('Nodule 8 mm ')
})

test('a dialog of a panel covers only that panel and ignores keys pressed in another', async () => {
  await open('only=dialogs')
  await opener('Over its panel').click()
  const panel = await readStillBox(page.locator('[data-panel="Example"]'))
  const overlay = await readStillBox(page.locator('[data-panel="Example"] [role=dialog]').locator('..'))
  expect(overlay.width).toBeLessThanOrEqual(panel.width)

  // The gallery page gets a second panel by hand, so that there is a place outside the dialog's
  // own panel where a key can be pressed.
  await page.evaluate(() => {
    const other = document.createElement('div')
    other.dataset.panel = 'Other'
    other.append(document.createElement('input'))
    document.body.prepend(other)
  })
  await page.locator('[data-panel="Other"] input').focus()
  await page.keyboard.press('Enter')
  expect(await still(page, () => answers('Over its panel'))).toBe('')
  // This input lies in the panel that the dialog covers. Asking for the focus there must fail,
  // which shows in the focus still being in the other panel.
  await page.locator('[data-panel="Example"] input[aria-label]').focus()
  await expect
    .poll(() => page.evaluate(() => document.activeElement?.closest('[data-panel]')?.getAttribute('data-panel')))
    .toBe('Other')
  await page.locator('[data-panel="Example"] [role=dialog]').focus()
  await page.keyboard.press('Enter')
  await expect.poll(() => answers('Over its panel')).toBe('confirmed')
  await expect.poll(() => page.evaluate(() => document.activeElement?.textContent)).toBe('Over its panel')
})

test('a menu stays inside the window, scrolls when it is too tall, and closes with its opener', async () => {
  await open('only=menus')
  await opener('Too tall').click()
  const menu = page.getByRole('menu', { name: 'Too tall' })
  const { y, height } = await readStillBox(menu)
  // The menu keeps 8 pixels from either edge. In a window 700 high it must therefore lie between 8
  // and 692.
  expect(y).toBeGreaterThanOrEqual(8)
  expect(y + height).toBeLessThanOrEqual(700 - 8)
  await expect.poll(() => menu.evaluate(element => element.scrollHeight > element.clientHeight)).toBe(true)
  await menu.getByText('Entry 60').scrollIntoViewIfNeeded()
  // Scrolling the page closes a menu, but scrolling within the menu must not.
  expect(await still(page, () => menu.count())).toBe(1)
  // If the press closed the menu as one outside it, and the click then opened it again, one menu
  // would remain here.
  await opener('Too tall').click()
  await expect.poll(() => menu.count()).toBe(0)
})

test.each(['en', 'ar'])(
  'on a phone in %s a menu opens at the pointer, and further rows stay in sight',
  async language => {
    await page.setViewportSize({ width: 360, height: 700 })
    await open(`only=menus&lang=${language}`)
    await page.getByRole('note').click({ button: 'right', position: { x: 200, y: 20 } })
    await page.getByRole('menuitem', { name: 'Font' }).click()
    const fonts = page.getByRole('menu', { name: 'Font' })
    const { x, width } = await readStillBox(fonts)
    // At a width of 360 the second menu must lie between 8 and 352. Two separate values let a
    // failure tell which side sticks out.
    expect([x >= 8, x + width <= 360 - 8]).toEqual([true, true])
    // In Arabic further menus open towards the left, so the arrows that lead in and back change
    // places.
    const [into, back] = language === 'ar' ? ['ArrowLeft', 'ArrowRight'] : ['ArrowRight', 'ArrowLeft']
    // The way is: into the fonts, to their last entry, back to the entry that opened them, then to
    // the last entry of the first menu, which Enter chooses.
    await press([into, 'Default'], ['End', 'Helvetica'], [back, 'Font'], ['End', 'Delete'])
    await page.keyboard.press('Enter')
    await expect.poll(() => answers('Chosen at the pointer')).toBe('delete')
    await expect.poll(() => page.getByRole('menu').count()).toBe(0)
  },
)

test('a menu keeps its keys from the dialog around it, and leaves the focus to whoever writes', async () => {
  await open('only=menus')
  // For a moment, a dialog that comes by itself answers nobody.
  const focus = () => opener('Options').focus().then(readFocus)
  // Each round of the poll sets the focus again instead of only reading it, since an early attempt
  // may be refused.
  await expect.poll(focus).toBe('Options')
  await page.evaluate(() => new Promise(requestAnimationFrame)) // the focus may scroll, and a scroll closes a menu
  // The text of an entry includes its shortcut, with nothing between the two.
  const first = 'CopyCtrl+C'
  // A letter jumps to the entry that begins with it. Escape closes both menus and gives the focus
  // back to the opener, and the dialog around them must stay open for what follows.
  await press(['Enter', first], ['f', 'Font'], ['ArrowRight', 'Default'], ['Escape', 'Options'], ['Enter', first])
  await press(['Enter', 'Options'])
  await expect.poll(() => answers('Chosen in the dialog')).toBe('copy')
  // Tab closes the menu and moves on within the dialog, to its OK button. The next steps rely on
  // the focus being there.
  await press(['ArrowDown', first], ['Tab', 'OK'])
  await expect.poll(() => page.getByRole('menu').count()).toBe(0)

  await opener('By hovering').hover()
  await page.getByRole('menuitemradio', { name: 'Brain' }).hover()
  // A menu opened by hovering doesn't take the focus, so Enter still presses OK. The answer grows
  // from `copy` to `copy, confirm` instead of naming the hovered entry.
  await page.keyboard.press('Enter')
  await expect.poll(() => answers('Chosen in the dialog')).toBe('copy, confirm')
})

test('neither a link nor a markup runs a script', async () => {
  // The picture of the harmful markup has no file, and the page policy refuses its script once more.
  announced = /404|inline event handler/
  await open('only=buttons')
  await page.getByText('Harmful').click()
  // The title and the number of open pages are read together: neither may have changed after the
  // click.
  expect(await still(page, async () => [await page.title(), page.context().pages().length])).toEqual([
    'Quorl: interface kit',
    1,
  ])

  await open('only=display')
  await page.getByText('Markup').hover()
  // Bold text in the tooltip proves that the markup was rendered. Without this wait, an empty
  // tooltip would also lack the handler and pass.
  await page.getByRole('tooltip').locator('b').waitFor()
  expect(await still(page, () => page.getByRole('tooltip').innerHTML())).not.toContain('onerror')
})

/**
 * Each pair is a text colour and the ground it stands on. The seven inks on two surfaces make 14
 * pairs, and eight more follow for special grounds.
 */
const TEXTS = [
  ...['--ink', '--ink-soft', '--ink-faint', '--accent-ink', '--danger', '--warning', '--success'].flatMap(ink => [
    [ink, '--surface'],
    [ink, '--surface-raised'],
  ]),
  ['--ink', '--fill'],
  ['--ink-soft', '--fill'],
  ['--ink', '--track'],
  ['--on-fill', '--accent-fill'],
  ['--on-fill', '--accent-fill-hover'],
  ['--on-fill', '--badge'],
  ['--tip-ink', '--tip'],
  ['--film-ink-soft', '--film'],
]

/** The pairs of text and ground that are too alike on the page as it stands. */
const findWeakTexts = () =>
  page.evaluate(texts => {
    // Custom properties hold colours in whatever form they were written. Setting one on a real
    // element lets the browser turn it into numbers.
    const probe = document.body.appendChild(document.createElement('i'))
    const luminance = (name: string) => {
      probe.style.color = `var(${name})`
      const [r, g, b] = getComputedStyle(probe)
        .color.match(/[\d.]+/g)!
        .map(value => Number(value) / 255)
        .map(value => (value <= 0.04045 ? value / 12.92 : ((value + 0.055) / 1.055) ** 2.4))
      // This is the relative luminance of WCAG, from 0 for black to 1 for white.
      return 0.2126 * r + 0.7152 * g + 0.0722 * b
    }
    const contrast = (pair: string[]) => {
      // Sorting puts the darker one below the line, so the ratio is at least 1 whichever of the
      // two is the text. Black and white give 1.05 / 0.05 = 21, and WCAG asks 4.5 for ordinary
      // text.
      const [dark, light] = pair.map(luminance).sort((a, b) => a - b)
      return (light + 0.05) / (dark + 0.05)
    }
    return texts.filter(pair => contrast(pair) < 4.5).map(pair => `${pair.join(' on ')} ${location.search}`)
  }, TEXTS)

test('text is readable in every colour theme, light and dark', async () => {
  await open('only=buttons')
  const weak: string[] = []
  for (const theme of ['Theme1', 'Theme2', 'Theme3', 'Theme4']) {
    await opener(theme).click()
    await page.waitForURL(({ searchParams }) => searchParams.get('theme') === theme)
    weak.push(...(await still(page, findWeakTexts)))
    // The mode is read and not assumed, because the click below only toggles it. Either way, both
    // modes of the theme get measured.
    const isDark = new URL(page.url()).searchParams.has('dark')
    await opener('Dark mode').click()
    await page.waitForURL(({ searchParams }) => searchParams.has('dark') !== isDark)
    weak.push(...(await still(page, findWeakTexts)))
  }
  expect(weak).toEqual([])
})

test.each([12, 20])('nothing is wider than a phone at a text size of %d', async size => {
  await page.setViewportSize({ width: 360, height: 700 })
  await open(`size=${size}`)
  // The scroll width of a page is never less than its window, so exactly 360 means that nothing
  // sticks out.
  await expect.poll(() => page.evaluate(() => document.documentElement.scrollWidth)).toBe(360)
})

test('nothing in the gallery stands in the way of anybody, light, dark, or read from the right', async () => {
  await open('')
  await expect.poll(() => findBarriers(page, 'body')).toEqual([])
  await opener('Dark mode').click()
  await page.waitForURL(({ searchParams }) => searchParams.has('dark'))
  await expect.poll(() => findBarriers(page, 'body', 'colours')).toEqual([])
  await open('lang=ar')
  await expect.poll(() => findBarriers(page, 'body')).toEqual([])
})

/** Runs in the page. How everything in a part is to be drawn, what the styles put before and behind it included. */
const readStyles = (part: Element) =>
  [part, ...part.querySelectorAll('*')].flatMap(element =>
    [null, '::before', '::after'].map(pseudo => {
      // Each element gives three long strings of values. A transition that is still running
      // changes them between two readings.
      const style = getComputedStyle(element, pseudo)
      return Array.from(style, name => style.getPropertyValue(name)).join()
    }),
  )

/** Runs in the page. Edges of letters that are drawn a little differently don't count. */
async function countChangedPixels(pictures: string[]) {
  const [one, other] = await Promise.all(
    pictures.map(async picture => {
      const bytes = Uint8Array.from(atob(picture), letter => letter.charCodeAt(0))
      const image = await createImageBitmap(new Blob([bytes]))
      const canvas = new OffscreenCanvas(image.width, image.height).getContext('2d')!
      canvas.drawImage(image, 0, 0)
      return canvas.getImageData(0, 0, image.width, image.height).data
    }),
  )
  // Each pixel takes four numbers, and the fourth, its opacity, is ignored. One colour channel
  // that is off by more than 40 is enough: 200 against 245 counts, 200 against 235 doesn't.
  const isFar = (_: number, i: number) =>
    [0, 1, 2].some(channel => Math.abs(one[i * 4 + channel] - other[i * 4 + channel]) > 40)
  return Array.from({ length: one.length / 4 }, isFar).filter(Boolean).length
}

test('where the system chooses the colours, each state still has its own look', async () => {
  await page.emulateMedia({ forcedColors: 'active', reducedMotion: 'reduce' })
  // The page is shared, so the emulated settings would otherwise reach the tests that follow, even
  // after a failure here.
  onTestFinished(() => page.emulateMedia({ forcedColors: null, reducedMotion: null }))
  await open('')
  // Heavier words alone would be easy to miss.
  await page.evaluate(() => {
    const style = new CSSStyleSheet()
    style.replaceSync('* { font-weight: 400 !important }')
    document.adoptedStyleSheets = [style]
  })
  const picture = async (part: Locator) => {
    // Without this, the look of a hovered or focused part would pass for the look of its state.
    await page.mouse.move(0, 0)
    await page.evaluate(() => (document.activeElement as HTMLElement | null)?.blur())
    await still(page, () => part.evaluate(readStyles)) // costs far less than a row of pictures
    return (await part.screenshot()).toString('base64')
  }
  // The first picture is fixed, while the second is taken anew in each round until at least 16
  // pixels differ.
  const compare = (name: string, before: string, part: Locator) =>
    expect
      .poll(async () => page.evaluate(countChangedPixels, [before, await picture(part)]), { message: name })
      .toBeGreaterThanOrEqual(16)

  // Where the text is only the label, its parent is taken, so that the control itself is in the
  // picture.
  const pressed = {
    'a switch': page.getByText('Play sounds').locator('..'),
    'a check box': page.getByText('Off', { exact: true }).locator('..'),
    'one of several faces': page.getByText('Good', { exact: true }).locator('..'),
    'a tab': page.getByRole('tab', { name: 'Folders' }),
    'a row of a choice': page.getByText('Window level').locator('..'),
    'a bordered button': opener('Dark mode'),
  }
  for (const [name, part] of Object.entries(pressed)) {
    const before = await picture(part)
    await part.click()
    await compare(name, before, part)
  }

  const statuses = page.locator('[class*=corner][class*=dot]')
  // From here on two different elements in different states are compared, instead of one element
  // before and after a click.
  await compare('presence', await picture(statuses.first()), statuses.nth(1))
  const closed = await picture(opener('Start a video call'))
  await compare('an open panel', closed, opener('Current').last())
  await expect.poll(() => findBarriers(page, 'body')).toEqual([])
})
