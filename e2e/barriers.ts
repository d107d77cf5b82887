import { readFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import type { Frame, Page } from 'playwright-core'

const AXE = readFileSync(createRequire(import.meta.url).resolve('axe-core/axe.min.js'), 'utf8')

type Finding = { id: string; nodes: { html: string; failureSummary?: string }[] }

/** What stands in the way of somebody who hears the page, sees little or uses keys only. */
export async function findBarriers(page: Page | Frame, part: string): Promise<string[]> {
  // What moves in a panel that nobody sees stands still until it is shown.
  await page.waitForFunction(part => {
    const moves = Array.from(document.querySelectorAll(part), element => element.getAnimations({ subtree: true }))
    return moves.flat().every(({ effect }) => effect?.getTiming().iterations === Infinity)
  }, part)
  if (!(await page.evaluate(() => 'axe' in globalThis))) await page.evaluate(AXE)
  const findings = await page.evaluate(async part => {
    const { axe } = globalThis as unknown as { axe: { run(context: object): Promise<{ violations: Finding[] }> } }
    // HugeRTE names its lists, but not what is chosen in them.
    return (await axe.run({ include: [part], exclude: ['.tox-tbtn--select'] })).violations
  }, part)
  return findings.flatMap(({ id, nodes }) =>
    nodes.map(({ html, failureSummary }) => `${id}: ${html}\n${failureSummary}`),
  )
}
