/*
 * Walks one signed-in user through the app's screens and expects `findBarriers` to report nothing
 * on them, once before and once after a change between light and dark. Six lists hold the screens,
 * and a list is one test on a page of its own. Within a list the order matters: `open` starts from
 * what the screen before has left, be it an open dialog, a blocked contact or a running call, so
 * nothing can be moved or dropped without a look at its neighbours.
 */
import type { Locator, Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { TABRIX_PAGE } from 'src/core/study-search/messages'
import { samplePeople } from '../scripts/sample-people.ts'
import * as inside from './app-inside.ts'
import { findBarriers } from './barriers.ts'
import { createPhone, press } from './call-page.ts'
import { setUpApp } from './harness.ts'
import { changePhoto, getField } from './message-field.ts'
import { packSeries, slice } from './sample-images.ts'
import { answerRequests } from './used-pages.ts'

const app = setUpApp()
const phone = createPhone(app)
/**
 * `part` serves twice: `open` gets it as a locator, `findBarriers` as a selector. `open` should
 * settle once the screen can be looked at, so many end by waiting for something that appears late.
 */
type Screen = {
  name: string
  /** The selector of what is looked at. */
  part: string
  /** From where the screen before has left the window. */
  open(page: Page, part: Locator): Promise<unknown>
}

const HOME = '[data-panel=Home]'
const CHAT = '[data-panel=Dialog]'
const VIEWER = '[data-panel=Viewer]'
const DIALOG = '[role=dialog]'
const SEARCH_PAGE = '<html lang="en"><title>Tabrix</title><main><h1>Search</h1></main></html>'
/**
 * Has to stand before `QUESTION` where both are stored: `storeMessages` takes the newest first, so
 * this one gets the present time and the question one second less.
 */
const ANSWER = {
  id: 'answer',
  linkedId: 'question',
  eHtml: '<p>The nodule measures 8 mm.</p>',
  fileNames: ['scan.txt'],
}
const QUESTION = { id: 'question', eHtml: '<p>Is it larger?</p>'.repeat(5), read: false }

/**
 * Waits until the dialog has left the document. Otherwise the next `getByRole('dialog')` could
 * still find the old one.
 */
async function closeDialog(page: Page) {
  await page.keyboard.press('Escape')
  await page.getByRole('dialog').waitFor({ state: 'detached' })
}
async function closeViewer(page: Page) {
  await page.getByRole('region', { name: 'Viewer' }).getByRole('button', { name: 'Close' }).click()
  await page.locator(VIEWER).waitFor({ state: 'detached' })
}

const CHATS: Screen[] = [
  {
    name: 'messages',
    part: CHAT,
    async open(page) {
      await inside.storeMessages(page, app.idOf('dora'), [ANSWER, QUESTION])
      await inside.openChat(page, app.idOf('dora'))
      await page.getByRole('article').nth(2).waitFor()
    },
  },
  {
    name: 'the period of a chat',
    part: DIALOG,
    open: page => page.getByRole('button', { name: 'Period' }).click(),
  },
  {
    name: 'somebody’s profile',
    part: '[data-panel=ViewProfile]',
    async open(page, profile) {
      await closeDialog(page)
      await page.locator(CHAT).getByRole('button', { name: 'More options' }).first().click()
      await page.getByRole('menuitem', { name: 'Profile' }).click()
      await profile.getByRole('button', { name: 'Contact details' }).click()
    },
  },
  {
    name: 'an answer to somebody who is blocked',
    part: CHAT,
    async open(page) {
      await inside.openChat(page, app.idOf('dora'))
      // A toggle: a second call would lift the block. Dora stays blocked to the end of this list,
      // and the screens after it turn to Ben and Clara.
      await inside.toggleBlock(page, app.idOf('dora')) // the others go on writing and calling
      await page.getByRole('button', { name: 'Reply', exact: true }).first().click()
      await page.getByText('You have blocked').waitFor()
    },
  },
  ...['Take a photo', 'Record a video', 'Record a voice message'].map((name, i) => ({
    name: `“${name}”`,
    part: DIALOG,
    async open(page: Page) {
      // Index 0 follows a screen without a dialog and opens Ben's chat. The two others close the
      // dialog of the one before and find his chat still behind it.
      if (i) await closeDialog(page)
      else await inside.openChat(page, app.idOf('ben'))
      await page.getByRole('button', { name }).click()
      // “Record a video” gives “Record”, while “Take a photo” stays as it is: so the dialogs name
      // the button that is awaited here.
      const start = name.startsWith('Record') ? 'Record' : name
      await page.getByRole('dialog').getByRole('button', { name: start, exact: true }).waitFor()
    },
  })),
  {
    name: 'jobs',
    part: '[data-panel=Jobs]',
    async open(page) {
      await closeDialog(page)
      // The message below is to wait as a job, so the app must first be done with what an earlier
      // run has left.
      await inside.waitUntilTidied(page)
      await inside.openChat(page, app.idOf('clara'))
      await getField(page).click()
      await page.keyboard.type('Your results')
      await page.keyboard.press('Control+Enter')
      await page.getByText('Waiting for Moreau, Clara').waitFor()
      await page.getByRole('button', { name: 'Menu' }).click()
      await page.getByRole('dialog').getByRole('button', { name: 'Jobs' }).click()
      await page.locator('[data-panel=Jobs]').getByText('Moreau, Clara').click()
      await page.locator('[data-panel=Jobs]').getByText('Your results').waitFor()
    },
  },
]

const MENU: Screen[] = [
  { name: 'the menu', part: 'body', open: page => page.getByRole('button', { name: 'Menu' }).click() },
  ...[
    'Help and feedback',
    'Language and time zone',
    'Appearance',
    'Audio and video',
    'Home',
    'Dialog',
    'Caller board',
    'Conference',
    'Viewer',
    'Web apps',
    'Devices',
    'Data storage',
    'Updates',
  ].map((name, i) => ({
    name: `the page “${name}”`,
    part: i ? `${DIALOG} > [role=region]` : DIALOG, // the list beside it is always the same
    async open(page: Page) {
      const menu = page.getByRole('dialog')
      // Looked for inside the dialog, since the navigation has buttons named “Dialog” and “Web
      // apps” as well. The dialog stays open from page to page, so the menu is opened once for all
      // of them.
      await menu.getByRole('button', { name, exact: true }).click()
      await menu.getByRole('region', { name }).waitFor()
    },
  })),
  {
    name: 'the own profile',
    part: '[data-panel=MyProfile]',
    async open(page, profile) {
      await page.getByRole('dialog').getByRole('button', { name: 'My profile' }).click()
      await profile.getByRole('button', { name: 'Optional details' }).click()
    },
  },
]

const PEOPLE: Screen[] = [
  { name: 'the list of chats', part: HOME, open: (_, home) => home.getByRole('tab', { name: 'Chats' }).click() },
  {
    name: 'several addressees and the field for one more',
    part: HOME,
    async open(page, home) {
      await page.getByRole('navigation').getByRole('button', { name: 'Dialog' }).click()
      for (const row of [0, 1]) await home.getByRole('listitem').nth(row).locator('[class*=avatar]').first().click()
      await home.getByRole('button', { name: 'Add an e-mail address' }).click()
      await home.getByRole('textbox', { name: 'E-mail address' }).waitFor()
    },
  },
  {
    name: 'folders',
    part: HOME,
    async open(page, home) {
      await page.keyboard.press('Escape') // closes the field
      await home.getByRole('tab', { name: 'Folders' }).click()
    },
  },
  {
    name: 'a contact book',
    part: HOME,
    async open(page, home) {
      await home.getByRole('tab', { name: 'Contacts' }).click()
      // Fills the active book, hence the tab first. Former members are removed, so Anke and Bruno
      // are alone in it.
      await inside.fillContactBook(page, ['Anke', 'Bruno'])
      await home.getByText('Bruno').first().waitFor()
    },
  },
  {
    name: 'a search that finds nobody',
    part: HOME,
    async open(_, home) {
      await home.getByPlaceholder('Search').fill('nobody of this name')
      await home.getByText('Nobody found').waitFor()
    },
  },
  {
    name: 'the search filters',
    part: DIALOG,
    async open(page) {
      await page.getByRole('button', { name: 'Search filters' }).click()
      await page.getByRole('dialog').getByLabel('Town or city').waitFor()
    },
  },
  ...['Conference invitation', 'Invitation by e-mail'].map(name => ({
    name: `“${name}”`,
    part: DIALOG,
    async open(page: Page) {
      await closeDialog(page)
      await page.getByRole('button', { name }).click()
      await page.getByRole('dialog', { name }).waitFor()
    },
  })),
]

const FILES: Screen[] = [
  {
    name: 'a series of medical images that runs as a film',
    part: VIEWER,
    async open(page, viewer) {
      const series = await packSeries([1, 2, 3].map(number => slice(number, number * 100)))
      const text = { name: 'list.txt', type: 'text/plain', kind: 'Text' as const, content: 'a text' }
      const unknown = { name: 'model.stl', type: 'model/stl', kind: 'Unknown' as const, content: 'a model' }
      await inside.storeFiles(page, app.idOf('ben'), [series])
      // A second call makes a second message, which holds both files. The screen with two tiles
      // opens the text from there.
      await inside.storeFiles(page, app.idOf('ben'), [text, unknown])
      await inside.openChat(page, app.idOf('ben'))
      await page.locator(`[id="${series.name}"] > span > button`).first().click()
      await page.locator('[data-shown]').waitFor()
      // Hovering opens the menu from which the film is started. Resting on the image afterwards
      // takes the pointer off that menu.
      await viewer.getByRole('button', { name: 'Move', exact: true }).hover()
      await page.getByRole('menuitemcheckbox', { name: 'Play the series' }).click()
      await viewer.locator('[data-shown]').hover()
      await viewer.getByRole('button', { name: 'FPS' }).waitFor()
    },
  },
  {
    name: 'everything that a medical image says',
    part: DIALOG,
    async open(page) {
      await page.getByRole('button', { name: 'Misc' }).hover()
      await page.getByRole('menuitem', { name: 'DICOM tags' }).click()
      await page.getByRole('dialog').getByText('Patient’s Name').or(page.getByText("Patient's Name")).waitFor()
    },
  },
  {
    name: 'the keys of the viewer',
    part: DIALOG,
    async open(page) {
      await closeDialog(page)
      await page.getByRole('button', { name: 'Misc' }).hover()
      await page.getByRole('menuitem', { name: 'Keyboard shortcuts' }).click()
    },
  },
  {
    name: 'files side by side',
    part: VIEWER,
    async open(page, viewer) {
      await closeDialog(page)
      await closeViewer(page)
      // An attribute selector takes the file name as it is; in `#list.txt` the dot would begin a
      // class name.
      await page.locator('[id="list.txt"] > span > button').first().click()
      await viewer.getByRole('button', { name: 'Layout' }).click()
      await page.getByRole('menuitemradio', { name: 'Two tiles' }).click()
      await viewer.getByText('No preview possible').waitFor()
    },
  },
  {
    name: 'the tools for a photo, and the question about what was changed',
    part: `${VIEWER}, [role=menu]`,
    // `part` is a selector list, so a menu is looked at along with the viewer even if it is drawn
    // outside it. The hover comes last, as moving the pointer elsewhere could close the menu
    // again.
    async open(page, viewer) {
      await closeViewer(page)
      await changePhoto(page, 'public/icon.png')
      await page.getByRole('dialog', { name: 'Your changes are not saved' }).waitFor()
      await viewer.getByRole('button', { name: 'Annotation' }).hover()
    },
  },
]

const CALLS: Screen[] = [
  {
    name: 'a call that comes in',
    part: DIALOG,
    async open(page) {
      // The page must be online before Ben calls, or the call might not reach it. The devices are
      // chosen beforehand too, so that no question about them comes between.
      await inside.waitUntilOnline(page)
      await inside.chooseDevices(page)
      await phone.call(await phone.signIn('ben'), 'anna')
      await page.getByRole('dialog').getByText('Adler, Ben').waitFor()
    },
  },
  {
    name: 'a call that waits',
    part: '[data-panel=CallerBoard]',
    async open(page, board) {
      // Ben calls once for three screens: here his call is put on hold, and the next screen takes
      // the same one up with video.
      await press(page, 'Put on hold')
      await board.getByText('Adler, Ben').waitFor()
    },
  },
  {
    name: 'a call',
    part: '[data-panel=ActiveCall]',
    async open(page, call) {
      await press(page, 'With video')
      await call.locator('video').nth(1).waitFor()
    },
  },
  {
    name: 'a conference with one person shown large',
    part: '[data-panel=ActiveCall]',
    async open(page, call) {
      // `openSampleConference` works on the first call in the list. If Ben's were still there, its
      // participants could be changed instead of those of the conference.
      await inside.hangUp(page)
      await call.waitFor({ state: 'detached' })
      // Four tiles are the user's own and three others.
      await inside.openSampleConference(page, 4)
      await call.getByRole('figure').first().hover()
      // Without `exact` this would also match the names that begin with “Full view: ”, one of
      // which is awaited next.
      await call.getByRole('button', { name: 'Full view', exact: true }).click()
      await call
        .getByRole('button', { name: /^Full view: / })
        .first()
        .waitFor()
    },
  },
  {
    name: 'the rating of a call',
    part: DIALOG,
    async open(page) {
      await inside.hangUp(page)
      await inside.askForRating(page)
      await page.getByRole('dialog', { name: 'The call has ended' }).waitFor()
    },
  },
]

const WEB_APPS: Screen[] = [
  {
    name: 'the debug views',
    part: '#debug',
    async open(page, views) {
      await page.keyboard.press('Control+Alt+g')
      // Collecting starts before the chat is opened, so that the opening can leave messages
      // behind. The last click needs at least one entry with a `summary`.
      await views.getByRole('button', { name: 'Collect Debug Messages' }).click()
      await inside.openChat(page, app.idOf('ben'))
      // “Debug Messages” is also a part of “Collect Debug Messages”, hence `exact`.
      await views.getByRole('button', { name: 'Debug Messages', exact: true }).click()
      await views.locator('summary').first().click()
    },
  },
  {
    name: 'web applications and their bookmarks',
    part: 'body',
    async open(page) {
      await page.keyboard.press('Control+Alt+g') // closes them
      // Set up before the web app is opened, so that its request already gets `SEARCH_PAGE` and
      // the outcome doesn't hang on the network.
      await answerRequests(page, `**${TABRIX_PAGE}`, route =>
        route.fulfill({ contentType: 'text/html', body: SEARCH_PAGE }),
      )
      await page.getByRole('navigation').getByRole('button', { name: 'Web apps' }).click()
      await page.getByRole('button', { name: 'Bookmarks' }).click()
      await page.getByRole('button', { name: 'Tabrix' }).click()
      // Pressed again after the choice, to have the bookmarks in view with the app. The next
      // screen presses “Add bookmark” from here.
      await page.getByRole('button', { name: 'Bookmarks' }).click()
    },
  },
  {
    name: 'a new bookmark',
    part: DIALOG,
    open: page => page.getByRole('button', { name: 'Add bookmark' }).click(),
  },
]

// The first entry completes the title, the second is the list to walk through. A screen that fails
// ends its test, so those after it in the list aren't reached.
test.each<[place: string, screens: Screen[]]>([
  ['on the pages of the menu', MENU],
  ['among people', PEOPLE],
  ['in chats', CHATS],
  ['in the viewer', FILES],
  ['in calls', CALLS],
  ['in the debug views and web applications', WEB_APPS],
])('nothing stands in the way %s', async (_, screens) => {
  // By this name the settings offer what only the apps have otherwise.
  const options = screens === MENU ? { baseURL: app.url.replace('127.0.0.1', 'localhost') } : {}
  const page = await app.enter('anna', options)
  // Comes before the first screen, and has the list of chats read anew, so that the new people can
  // appear in it.
  await inside.fillDatabase(page, samplePeople(6, 'none'))
  let dark = false
  // Sets the light look outright and waits for it, so that `dark` and the page agree from the
  // start.
  await inside.setLook(page, { dark })
  for (const { name, part, open } of screens) {
    await open(page, page.locator(part))
    // Polled, as the page may still be changing when `open` has returned. The message names the
    // screen, because one test covers many.
    await expect.poll(() => findBarriers(page, part), { message: name }).toEqual([])
    dark = !dark // the next one begins with these colours: a change draws the whole page anew
    // The first screen gets the general check in light and the one for colours in dark, the second
    // the other way round. So one switch per screen is enough.
    await inside.setLook(page, { dark })
    await expect.poll(() => findBarriers(page, part, 'colours'), { message: name }).toEqual([])
  }
})
