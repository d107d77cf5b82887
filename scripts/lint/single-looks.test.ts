/*
 * Runs the `no-single-look` rule over short snippets of browser test code and checks which of them
 * it reports. One list holds code that acts on a value read from the page a single time, the other
 * holds close counterparts that wait or poll. Both go to one `RuleTester`, which takes its
 * `describe` and `it` from Vitest and must have them before `run` is called.
 */
import { RuleTester } from 'oxlint/plugins-dev'
import { describe, it } from 'vitest'

// The linter loads it as it is: plain JavaScript, without types.
const { default: plugin } = await import('./single-looks.js' as string)

RuleTester.describe = describe
RuleTester.it = it

/**
 * Each snippet must be reported exactly once, even where one look yields several values, as with
 * `x` and `y` of a box. A poll doesn't excuse a later look: `read` is polled until it gives 1, yet
 * the plain `expect(await read())` after it still counts.
 */
const SEEN_ONCE = [
  'expect(await locator.count()).toBe(0)',
  'expect((await locator.innerText()).trim()).toBe("a")',
  'expect([await readUsers(page), 1]).toEqual([[], 1])',
  'const text = await locator.textContent(); expect(text).toBe("a")',
  'const boxes = await rows.evaluateAll(read); const tops = boxes.map(({ top }) => top); expect(tops).toEqual([1])',
  'const readRows = async () => (await rows.all()).length; expect(await readRows()).toBe(2)',
  'const found = []; found.push(...(await findBarriers(page))); expect(found).toEqual([])',
  'const shown = {}; for (const part of PARTS) shown[part] = await read(part); expect(shown).toEqual({})',
  'const before = await readWidth(); await press(); await expect.poll(readWidth).toBe(before - 16)',
  'expect(await page.evaluate(() => document.title)).toBe("a")',
  'expect(await locator.evaluate(async image => { await image.decode(); return image.width })).toBe(8)',
  'expect(page.url()).toContain("a")',
  'expect(await opened()).toBe(0)',
  'const read = async () => (await rows.all()).length; await expect.poll(read).toBe(1); expect(await read()).toBe(1)',
  'const { x, y } = (await locator.boundingBox())!; await page.mouse.click(x, y)',
  'const { mouse } = page; const box = await locator.boundingBox(); await mouse.move(box.x, box.y)',
  'const { x } = await locator.boundingBox(); const touch = y => tools.send("Input.dispatchTouchEvent", { x, y })',
  'for (const row of await rows.all()) await row.click()',
  'if (await dialog.isVisible()) await dialog.press("Escape")',
]

/**
 * Many differ from a reported snippet in one point. `before` from `readWidth()` is reported, from
 * `still(page, readWidth)` it is not; `isVisible()` may decide a branch inside a function that is
 * polled, but not on its own.
 */
const WAITED_FOR = [
  'await expect.poll(() => locator.count()).toBe(0)',
  'await expect.poll(async () => (await readUsers(page))[0]).toBe("a")',
  'await vi.waitFor(async () => { const rows = await read(); expect(rows).toEqual([...rows].sort()) })',
  'const before = await still(page, readWidth); await press(); await expect.poll(readWidth).toBe(before - 16)',
  'const readPlaces = () => still(page, read); expect(await readPlaces()).toEqual(1)',
  'const { x, y } = await readStillBox(locator); await page.mouse.click(x, y)',
  'expect(await outcomeOf(invoke("Open"))).toBe("")',
  'const seen = await page.evaluate(async () => { const file = await store(); return file.size }); expect(seen).toBe(1)',
  'const page = await app.enter("anna"); await expect.poll(() => page.title()).toBe(page.name)',
  'const download = page.waitForEvent("download"); expect((await download).suggestedFilename()).toBe("a")',
  'const [tab] = await Promise.all([page.waitForEvent("page"), link.click()]); expect(tab).toBeTruthy()',
  'const asked = []; page.on("request", request => asked.push(request.url())); expect(asked).toEqual([])',
  'const find = async () => { if (await row.isVisible()) return 1 }; await expect.poll(find).toBe(1)',
  'if (isListed) await row.click()',
]

// The `.ts` name matters: one snippet has a non-null `!`, which plain JavaScript can't parse.
new RuleTester().run('no-single-look', plugin.rules['no-single-look'], {
  valid: WAITED_FOR.map(code => ({ code, filename: 'a.ts' })),
  invalid: SEEN_ONCE.map(code => ({ code, filename: 'a.ts', errors: 1 })),
})
