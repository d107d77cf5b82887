/*
 * Drives the study search as its users do, inside a frame of a host page, against a sample archive
 * with 36 made-up studies. Most tests open the search with that archive as its server, fill in the
 * form through one helper, and then compare columns of the result table or the messages the host
 * has heard. The archive is shared by these tests and stays as it is; the test of the login starts
 * and closes one of its own. Expected counts and dates follow from the formulas of the studies, so
 * a change there moves numbers in several tests.
 */
import type { FrameLocator, Page } from 'playwright-core'
import { appendCheckDigit } from 'src/core/accounts/user-id'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { type SampleStudy, startSampleArchive } from '../scripts/sample-archive.ts'
import { findBarriers } from './barriers.ts'
import { setUpApp } from './harness.ts'
import { changeTheme, openSearch, readHeard } from './search-host.ts'
import { readStillBox, still } from './waiting.ts'

const app = setUpApp()
const INES = appendCheckDigit('100000000000123')
/**
 * The password has letters outside Latin-1, which btoa refuses by itself, so the login works only
 * if it is turned into bytes first.
 */
const LOGIN = { username: 'Jürgen', password: 'Фрюз' }

const NAMES = ['Weber^Hanna', 'Weiss^Jonas', 'Wendt^Oskar']
/**
 * Names change after every second study, and all begin with We, so the default search finds all
 * 36. The date steps five months on and one day back: study 1 is of 28 January, study 2 of 27
 * June. No two studies share a date, and only the first lies on 28 January, which the calendar
 * test needs. Every third study is a CT, and every second one names a referring physician with a
 * user ID.
 */
const STUDIES = Array.from({ length: 36 }, (_, i): SampleStudy => {
  const name = NAMES[Math.floor(i / 2) % 3]
  return {
    uid: `1.2.276.${i + 1}`,
    patientName: name,
    patientId: `NR-${NAMES.indexOf(name)}`,
    date: `2025${String(((i * 5) % 12) + 1).padStart(2, '0')}${String(28 - (i % 28)).padStart(2, '0')}`,
    time: '112400',
    description: `Study ${i + 1}`,
    referringPhysician: i % 2 ? `Marten^Ines^^^${INES}` : 'Brandt^Lukas',
    series: [{ modality: i % 3 ? 'CR' : 'CT', images: 2 }],
  }
})

let archive: Awaited<ReturnType<typeof startSampleArchive>>
beforeAll(async () => {
  archive = await startSampleArchive({ studies: STUDIES })
})
afterAll(() => archive?.close())

type Options = NonNullable<Parameters<typeof openSearch>[1]> & { device?: Parameters<typeof app.open>[1] }

/**
 * What a test passes for the host comes last and so replaces the default server list if it has one
 * of its own. The device goes to the browser page alone.
 */
async function open({ device, ...host }: Options = {}): Promise<[Page, FrameLocator]> {
  const page = await app.open('about:blank', device)
  const servers = [{ id: 'a', title: 'Nordhafen', url: archive.url, username: '', password: '' }]
  return [page, await openSearch(page, { servers, ...host })]
}

/**
 * Returns once the first row is there, which doesn't mean that a whole page of rows is. Rows of an
 * earlier search would also end the wait.
 */
async function find(search: FrameLocator, name = 'We') {
  await search.locator('#Modality').selectOption('Any')
  await search.locator('#PatientLastName').fill(name)
  await search.locator('#PatientLastName').press('Enter')
  await search.locator('tbody tr').first().waitFor()
}

/**
 * Columns count from 0 and leave out the first cell of a row, while nth-child counts from 1:
 * column 5, the description, is the seventh cell, the same one that is read of the chosen rows
 * below.
 */
const readColumn = (search: FrameLocator, column: number) =>
  search.locator(`tbody td:nth-child(${column + 2})`).allInnerTexts()
const readChosen = (search: FrameLocator) =>
  search.locator('tbody tr[aria-selected=true] td:nth-child(7)').allInnerTexts()
/** Of all rows, these and no others. */
const expectChosen = (search: FrameLocator, first: number, end: number) =>
  vi.waitFor(async () => expect(await readChosen(search)).toEqual((await readColumn(search, 5)).slice(first, end)))

test('finds studies, pages to their end, and sorts them by date in the order of time', async () => {
  const [page, search] = await open({ language: 'de' })
  await find(search)
  await search.getByRole('button', { name: 'Nächste Seite' }).click()
  await search.getByText('31 - 36 von 36 Einträgen').waitFor()
  await search.getByRole('button', { name: 'Vorige Seite' }).click()
  // The thirtieth row exists only on the full first page, as the second has six. So the sorting
  // below can't begin on the rows of the page just left.
  await search.locator('tbody tr').nth(29).waitFor()

  await search.getByRole('button', { name: 'Datum / Uhrzeit', exact: true }).click()
  await vi.waitFor(async () => {
    // Turns 28.01.2025 11:24 into 2025-01-28 11:24, so that the order of the letters is the order
    // of time. Sorted as shown, the days would come before the months.
    const dates = (await readColumn(search, 3)).map(text => text.replace(/^(..)\.(..)\.(....)/, '$3-$2-$1'))
    // An empty or half-filled table could be in order too, so the number of rows is checked first.
    expect(dates).toHaveLength(30)
    expect(dates).toEqual([...dates].sort())
  })
  await search.getByRole('button', { name: 'Filter: Datum / Uhrzeit' }).click()
  // The filter offers the dates in the order of the column. As no date occurs twice, there is one
  // label for each row.
  await expect
    .poll(() => search.getByRole('dialog').locator('label').allInnerTexts())
    .toEqual(await still(page, () => readColumn(search, 3)))
})

test('chooses rows by mouse, opens them together, and writes to who is named', async () => {
  const [page, search] = await open()
  await find(search)
  const rows = search.locator('tbody tr')
  const cell = (row: number) => rows.nth(row).locator('td').nth(6)
  await search.getByRole('button', { name: 'Study Description', exact: true }).dblclick() // the other way round
  await cell(3).click()
  // The range runs from the row clicked before, upwards too: rows 1, 2 and 3 are chosen, which is
  // the slice from 1 to 4.
  await cell(1).click({ modifiers: ['Shift'] })
  await expectChosen(search, 1, 4)
  await cell(5).click({ modifiers: ['Control'] })
  // Row 5 has joined rows 1 to 3, and the space bar now takes row 1 out again. That leaves rows 2,
  // 3 and 5, the three studies which the steps below count on.
  await rows.nth(1).getByRole('checkbox').press('Space')
  await expect.poll(() => readChosen(search)).toHaveLength(3)

  // These buttons leave the choice as it is.
  await rows
    .filter({ hasText: 'Marten' })
    .first()
    .getByRole('button', { name: 'Write to' })
    .click({ modifiers: ['Control'] })
  // Row 2 is one of the chosen, so its button opens all three. A row outside the choice would not
  // show this.
  await rows.nth(2).getByRole('button', { name: 'Open' }).click()
  await search.getByRole('dialog').getByText('multiple patients').waitFor()
  await page.keyboard.press('Escape')
  // Counts the studies in each message: a single 3 means that one message carried all of them,
  // where three messages would give 1, 1, 1.
  const countOpened = async () => (await readHeard(page, 'OpenStudy')).map(({ data }) => Object.keys(data).length)
  await expect.poll(countOpened).toEqual([3])
  await expect.poll(() => readHeard(page, 'SelectContact')).toMatchObject([{ userIds: [INES], ctrlKey: true }])
  expect(await still(page, () => readChosen(search))).toHaveLength(3)

  // In Safari, a pressed button takes no focus: no field has it afterwards, in which the next key would replace a name.
  await rows
    .nth(2)
    .getByRole('button', { name: 'Open' })
    .evaluate((button: HTMLElement) => {
      ;(document.activeElement as HTMLElement).blur()
      // A click from a script moves no focus, just like the press in Safari. With the blur before
      // it, nothing in the frame has the focus when the notice opens, so nothing may have it after
      // the notice closes.
      button.click()
    })
  await search.getByRole('dialog').waitFor()
  await page.keyboard.press('Escape')
  await search.getByRole('dialog').waitFor({ state: 'detached' })
  expect(await still(page, () => search.locator(':focus').count())).toBe(0)

  // Dragging chooses what lies between.
  await cell(0).hover()
  // The pointer must be over row 0 before the button goes down and over row 2 before it goes up,
  // since these two rows bound the choice.
  await page.mouse.down()
  await cell(2).hover()
  await page.mouse.up()
  await expectChosen(search, 0, 3)

  // Whoever writes in the window around the search goes on there when its notice closes by itself.
  await rows.nth(0).getByRole('button', { name: 'Open' }).click()
  await search.getByRole('dialog').waitFor()
  await page.evaluate(() => {
    const chat = document.createElement('textarea')
    document.body.prepend(chat)
    chat.focus()
  })
  await search.getByRole('dialog').waitFor({ state: 'detached' })
  // The text field belongs to the outer page. If the search took the focus back on closing, the
  // active element out here would be the frame instead.
  expect(await still(page, () => page.evaluate(() => document.activeElement?.tagName))).toBe('TEXTAREA')
})

test('on a phone the results take the place of the form; a finger adds rows one by one, and a tick box turns once', async () => {
  const [, search] = await open({ device: { viewport: { width: 390, height: 640 }, hasTouch: true, isMobile: true } })
  await find(search)
  const rows = search.locator('tbody tr')
  // The window is 640 pixels high, so a ninth row that begins above 600 leaves no room for the
  // form over the table.
  await expect.poll(async () => (await rows.nth(8).boundingBox())!.y).toBeLessThan(600)
  await rows.nth(0).locator('td').nth(2).tap()
  // A tap on a label makes two clicks, one on the label and one that the browser passes on to its
  // box. If the row counted both, the box would turn back and only one row would be chosen.
  await rows.nth(2).locator('label').tap()
  await expect.poll(() => readChosen(search)).toHaveLength(2)
  // The same row tapped again leaves the choice, and the other one stays.
  await rows.nth(0).locator('td').nth(2).tap()
  await expect.poll(() => readChosen(search)).toHaveLength(1)
})

test('columns are filtered, moved and widened, and stand where they were after a reload', async () => {
  const [page, search] = await open({ device: { viewport: { width: 1060, height: 800 } } })
  await find(search)
  await search.getByRole('button', { name: 'Filter: Study Description' }).click()
  await page.keyboard.type('Study 12')
  await expect.poll(() => readColumn(search, 5)).toEqual(['Study 12'])
  const filter = search.getByRole('dialog')
  const { x } = await readStillBox(filter)
  // The open filter hangs on its column: when the table scrolls sideways beneath it, it has to
  // move left as well.
  await search.locator('table').evaluate(table => table.parentElement!.scrollBy(400, 0))
  await expect.poll(async () => (await filter.boundingBox())!.x).toBeLessThan(x)
  // Nothing is clicked before this key, so the field must have kept the focus while the table
  // scrolled. The filter now reads Study 120, which no study is called, and all 30 rows of the
  // page are hidden.
  await page.keyboard.type('0')
  await search.getByText('Hidden by filters: 30').first().click()
  await search.getByRole('dialog').waitFor({ state: 'detached' })
  await search.getByRole('button', { name: 'Filter: Study Description' }).click()
  await search.getByRole('dialog').getByRole('button', { name: 'Clear' }).click()
  await page.keyboard.press('Escape')
  // Closing with Escape gives the focus back to the button that opened the filter, so that someone
  // at the keyboard goes on from there.
  await search.locator('[aria-label="Filter: Study Description"]:focus').waitFor()
  await search.getByRole('button', { name: 'Filter: Modality' }).click()
  await search.getByRole('dialog').getByText('CT').click()
  await search.getByRole('button', { name: 'Filter: Modality' }).click()
  await expect.poll(() => search.getByRole('dialog').count()).toBe(0)
  await expect.poll(async () => new Set(await readColumn(search, 4))).toEqual(new Set(['CT']))
  // Of the 30 rows on the page ten are CT, so the filter hides 20. A click on this number brings
  // them all back.
  await search.getByRole('button', { name: 'Hidden by filters: 20' }).click()
  await expect.poll(() => readColumn(search, 4)).toHaveLength(30)

  const title = (name: string) => search.getByRole('columnheader', { name, exact: false })
  const box = (name: string) => readStillBox(title(name))
  // Leaves the mouse button down, so that a caller can check what happens while it is held. Each
  // caller has to release it, or the next drag begins with the button already pressed.
  const drag = async (x: number, toX: number, y: number) => {
    await page.mouse.move(x, y)
    await page.mouse.down()
    await page.mouse.move(toX, y, { steps: 4 })
  }
  const [modality, gender] = [await box('Modality'), await box('Gender')]
  // Takes the title 20 pixels from its left edge, clear of the border that widens a column, and
  // lets go just inside Gender. Modality then begins where Gender began.
  await drag(modality.x + 20, gender.x + 5, gender.y + 15)
  await page.mouse.up()
  await expect.poll(async () => (await box('Modality')).x).toBe(gender.x)

  // At the end of the grid there is nowhere to drag to: the column grows as long as the pointer stays.
  const description = await box('Study Description')
  // Takes the right border of the column and stops 10 pixels before the edge of the window, which
  // is 1060 wide. The pointer doesn't move again, so the further growth has to come from the time
  // it is held there.
  await drag(description.x + description.width, 1050, description.y + 15)
  await expect
    .poll(async () => (await title('Study Description').boundingBox())!.width)
    .toBeGreaterThan(description.width + 300)
  await page.mouse.up()

  const titles = () => search.locator('th').allInnerTexts()
  const patientId = search.getByRole('button', { name: 'Patient ID', exact: true })
  for (const key of ['Control+ArrowLeft', 'Control+ArrowLeft']) await patientId.press(key)
  await expect.poll(async () => (await titles())[5]).toBe('Patient ID')
  // The title keeps the focus while its column moves. Otherwise a second key press by a person
  // would go nowhere.
  await expect.poll(() => patientId.evaluate(title => title === document.activeElement)).toBe(true)

  await page.reload()
  await expect.poll(async () => (await titles()).slice(0, 3)).toEqual(['Last, Firstname', 'Modality', 'Gender'])
  await expect.poll(() => search.locator('#PatientLastName').inputValue()).toBe('We')
})

test('an archive with a login is set up, asked with it, and leaves nothing readable behind', async () => {
  const page = await app.open('about:blank')
  const search = await openSearch(page)
  const closed = await startSampleArchive({ studies: STUDIES.slice(0, 2), login: LOGIN })
  try {
    await search.getByRole('button', { name: 'Add PACS Server' }).click()
    const save = search.getByRole('button', { name: 'Save' })
    // No field is clicked first: the dialog itself must put the focus into one. Blanks don't count
    // as a value, yet the complaint waits until the other fields are filled in, so nobody is told
    // off while still typing.
    await page.keyboard.type('  ')
    expect(await still(page, () => search.getByText('This field is required').count())).toBe(0)
    await search.getByLabel('PACS Server URL').fill('archive')
    await search.getByLabel('Username').fill(LOGIN.username)
    await search.getByText('This field is required').waitFor()
    await search.getByText('Please enter a valid URL').waitFor()
    await expect.poll(() => save.isDisabled()).toBe(true)
    await search.getByLabel('PACS Server Title').fill('Bay Hospital')
    // Blanks around the address and slashes at its end are accepted, and the search further down
    // still reaches the archive with it.
    await search.getByLabel('PACS Server URL').fill(` ${closed.url}// `)
    // Saving works with a wrong password too. Only the search asks the archive, which then answers
    // with 401.
    await search.getByLabel('Password').fill('wrong')
    await save.click()
    await search.locator('#PatientLastName:focus').waitFor()
    // Has to be announced before the search that causes it.
    app.expectError(/401/)
    await search.getByRole('button', { name: 'Search', exact: true }).click()
    await search.getByText('refuses the login (401)').waitFor()

    await search.getByRole('button', { name: 'Settings' }).click()
    await search.getByRole('button', { name: 'Edit' }).click()
    await expect.poll(() => search.getByLabel('Username').inputValue()).toBe(LOGIN.username)
    await search.getByLabel('Password').fill(LOGIN.password)
    await save.click()
    await search.getByRole('button', { name: 'OK' }).click()
    await find(search)
    expect(await still(page, () => search.getByRole('alert').count())).toBe(0)
    // Both stores are read as one text. JSON leaves letters such as ü as they are, so a readable
    // login would be found in it. The title must be in there, which shows that the server was
    // stored at all.
    const stored = await still(page, () => page.evaluate(() => JSON.stringify([sessionStorage, localStorage])))
    expect(stored).toContain('Bay Hospital')
    expect(stored).not.toContain(LOGIN.username)
    expect(stored).not.toContain(LOGIN.password)

    await search.getByRole('button', { name: 'Settings' }).click()
    await search.getByRole('button', { name: 'Delete' }).click()
    await search.getByText('delete "Bay Hospital"').waitFor()
    // The dialog behind the question has a button of the same name, so the last one is meant,
    // which confirms.
    await search.getByRole('button', { name: 'Delete' }).last().click()
    await search.getByRole('button', { name: 'OK' }).click()
    await expect.poll(() => search.locator('tbody tr').count()).toBe(0)
    await expect.poll(() => search.getByRole('button', { name: 'Search', exact: true }).isDisabled()).toBe(true)
  } finally {
    // This archive belongs to no hook of the file, so it is closed here even when a step above
    // fails.
    await closed.close()
  }
})

test('the page takes a logo and a title of its own', async () => {
  const [page, search] = await open()
  await search.getByRole('button', { name: 'Settings' }).click()
  await search.getByRole('tab', { name: 'Appearance' }).click()
  // The name ends in png each time and the content is nothing but zeros, so only the type and the
  // size given here can decide.
  const pick = (mimeType: string, size: number) =>
    search.locator('input[type=file]').setInputFiles({ name: 'logo.png', mimeType, buffer: Buffer.alloc(size) })
  await pick('text/plain', 10)
  await search.getByText('Please select an image file').waitFor()
  await pick('image/png', 524_289)
  await search.getByText('must not exceed 512KB').waitFor()
  expect(await still(page, () => search.locator('header img').count())).toBe(0)
  // Exactly 512 times 1024 bytes are still allowed; the pick before was one byte larger and was
  // refused.
  await pick('image/png', 524_288)
  await search.getByText('Logo updated successfully').waitFor()
  await expect.poll(() => search.locator('header img').count()).toBe(1)
  await search.getByRole('button', { name: 'Remove Logo' }).click()
  await search.getByText('Logo removed successfully').waitFor()
  await search.getByLabel('Title', { exact: true }).fill('Radiology')
  await search.getByRole('button', { name: 'OK' }).click()
  await search.getByRole('heading', { name: 'Radiology' }).waitFor()
  await expect.poll(() => search.getByRole('img', { name: 'Logo' }).count()).toBe(0)
})

test('a day is picked in the calendar', async () => {
  const [, search] = await open({ language: 'de' })
  // With the mouse: the field takes the focus back when the calendar is already there.
  await search.locator('#StudyDate').click()
  await search.getByRole('option', { name: 'Bestimmtes Datum' }).click()
  const calendar = search.getByRole('dialog')
  await calendar.getByRole('combobox').first().selectOption({ label: 'Januar' })
  await calendar.getByRole('combobox').last().selectOption('2025')
  await calendar.getByRole('button', { name: /28\. Januar 2025/ }).click()
  await expect.poll(() => search.locator('#StudyDate option:checked').innerText()).toBe('28.01.2025')
  await search.locator('#Modality').selectOption('Any')
  await search.getByRole('button', { name: 'Suchen', exact: true }).click()
  // Only the first study has this day, so one row shows that the date was really asked for.
  await expect.poll(() => readColumn(search, 3)).toEqual(['28.01.2025 11:24'])

  // Whoever looks for another day begins there.
  await search.locator('#StudyDate').selectOption({ label: 'Bestimmtes Datum' })
  await search
    .getByRole('button', { name: /28\. Januar 2025/ })
    .and(search.locator(':focus'))
    .waitFor()
})

test('nothing stands in the way of anybody', async () => {
  const color = { hue: 332, saturation: 39 }
  const [page, search] = await open({ theme: { darkMode: false, color } })
  const look = async () => {
    // The first frame is the page around the search, the second is the search itself.
    const frame = page.frames()[1]
    await expect.poll(() => findBarriers(frame, 'body')).toEqual([])
    await changeTheme(page, { darkMode: true, color })
    await expect.poll(() => findBarriers(frame, 'body', 'colours')).toEqual([])
    // Puts the light theme back, so that the next look starts from the same state as the first.
    await changeTheme(page, { darkMode: false, color })
  }
  await find(search)
  await look()
  await search.getByRole('button', { name: 'Settings' }).click()
  await search.getByRole('dialog').waitFor()
  await look()
})
