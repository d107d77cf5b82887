import { readFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import type { Locator, Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { samplePeople } from '../scripts/sample-people.ts'
import * as inside from './app-inside.ts'
import { setUpApp } from './harness.ts'

const app = setUpApp()
const AXE = readFileSync(createRequire(import.meta.url).resolve('axe-core/axe.min.js'), 'utf8')

type Finding = { id: string; nodes: { html: string; failureSummary?: string }[] }

/** What stands in the way of somebody who hears the page, sees little or uses keys only. */
async function findBarriers(page: Page, part: string): Promise<string[]> {
  await page.waitForFunction(() => !document.getAnimations().length)
  const findings = await page.evaluate(async part => {
    const { axe } = globalThis as unknown as { axe: { run(part: string): Promise<{ violations: Finding[] }> } }
    return (await axe.run(part)).violations
  }, part)
  return findings.flatMap(({ id, nodes }) =>
    nodes.map(({ html, failureSummary }) => `${id}: ${html}\n${failureSummary}`),
  )
}

type Screen = {
  name: string
  /** The selector of what is looked at. */
  part: string
  /** From the window as it is after signing in. */
  open(page: Page, part: Locator): Promise<unknown>
}

const HOME = '[data-panel=Home]'
const openTab = (name: string) => (_: Page, home: Locator) => home.getByRole('tab', { name }).click()

const SCREENS: Screen[] = [
  { name: 'the list of chats', part: HOME, open: openTab('Chats') },
  { name: 'folders', part: HOME, open: openTab('Folders') },
  {
    name: 'a contact book',
    part: HOME,
    async open(page, home) {
      await home.getByRole('tab', { name: 'Contacts' }).click()
      await inside.fillContactBook(page, ['Anke', 'Bruno'])
      await home.getByText('Bruno').first().waitFor()
    },
  },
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
    name: 'a search that finds nobody',
    part: HOME,
    async open(_, home) {
      await home.getByPlaceholder('Search').fill('nobody of this name')
      await home.getByText('Nobody found').waitFor()
    },
  },
  {
    name: 'the search filters',
    part: '[role=dialog]',
    async open(page) {
      await page.getByRole('button', { name: 'Search filters' }).click()
      await page.getByRole('dialog').getByLabel('Town or city').waitFor()
    },
  },
]

test.each(SCREENS)('nothing stands in the way on $name', async ({ part, open }) => {
  const page = await app.open('/', { viewport: { width: 1200, height: 800 } })
  await app.signIn(page, 'anna')
  await inside.fillDatabase(page, samplePeople(6, 'none'))
  await page.evaluate(AXE)
  await open(page, page.locator(part))
  for (const dark of [false, true]) {
    await inside.setLook(page, { dark })
    expect(await findBarriers(page, part)).toEqual([])
  }
})
