/*
 * Checks `composeLicences` against a throwaway package on disk, since it reads real folders. A
 * fresh folder with a licence text is made before each test and removed after it; `compose` adds
 * the manifest under test.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, it } from 'vitest'
import { composeLicences } from './licences.ts'

let folder: string
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'quorl-package-'))
  writeFileSync(join(folder, 'LICENSE.md'), 'Copyright Jane Roe\n')
})
afterEach(() => rmSync(folder, { recursive: true }))

/**
 * The manifest is spread last, so a case could also replace the name or version.
 */
const compose = (manifest: object) => {
  writeFileSync(join(folder, 'package.json'), JSON.stringify({ name: 'lines', version: '1.2.3', ...manifest }))
  return composeLicences([folder])
}

it.each([
  [{ license: 'MIT' }, 'MIT'],
  [{ license: '(AGPL-3.0 OR Apache-2.0)' }, '(AGPL-3.0 OR Apache-2.0)'],
  [{ license: { type: 'ISC' } }, 'ISC'],
  [{ licenses: [{ type: 'GPL-2.0' }, { type: 'MIT' }] }, 'GPL-2.0 OR MIT'],
])('%j may be shipped, and whoever gets it is told', (manifest, licence) => {
  expect(compose(manifest)).toBe(`lines 1.2.3\n${licence}\n\nCopyright Jane Roe`)
})

// Of "MIT AND AGPL-3.0" the first alone is allowed, which isn't enough. The error has to name the
// package.
it.each([{}, { license: 'AGPL-3.0' }, { license: 'MIT AND AGPL-3.0' }, { license: 'UNLICENSED' }])(
  '%j stops the build',
  manifest => {
    expect(() => compose(manifest)).toThrow('lines 1.2.3')
  },
)
