import { readFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import type { Frame, Page } from 'playwright-core'
import { borrow } from './page-state.ts'

const AXE = readFileSync(createRequire(import.meta.url).resolve('axe-core/axe.min.js'), 'utf8')
/** What depends on the colours. */
const COLOUR_RULES = ['color-contrast', 'link-in-text-block']

type Finding = { id: string; nodes: { html: string; failureSummary?: string }[] }

/**
 * What stands in the way of somebody who hears the page, sees little or uses keys only. Of what has been looked at already
 * and now has other colours, `rules` looks at nothing else.
 */
export async function findBarriers(page: Page | Frame, part: string, rules?: 'colours'): Promise<string[]> {
  // What moves in a panel that nobody sees stands still until it is shown, and the waves of a microphone never do.
  await page.waitForFunction(part => {
    const moves = Array.from(document.querySelectorAll(part), element => element.getAnimations({ subtree: true }))
    const isWave = (move: Animation) => move instanceof CSSTransition && move.transitionProperty === 'height'
    return moves.flat().every(move => isWave(move) || move.effect?.getTiming().iterations === Infinity)
  }, part)
  if (!(await page.evaluate(() => 'axe' in globalThis))) await borrow(page, AXE)
  const findings = await page.evaluate(
    async ([part, runOnly]) => {
      const { axe } = globalThis as unknown as {
        axe: { run(context: object, options: object): Promise<{ violations: Finding[] }> }
      }
      // HugeRTE names its lists, but not what is chosen in them. Frames would only be waited for: axe is not in them.
      const context = { include: [part], exclude: ['.tox-tbtn--select'] }
      return (await axe.run(context, { runOnly, resultTypes: ['violations'], iframes: false })).violations
    },
    [part, rules && COLOUR_RULES] as const,
  )
  return findings.flatMap(({ id, nodes }) =>
    nodes.map(({ html, failureSummary }) => `${id}: ${html}\n${failureSummary}`),
  )
}
