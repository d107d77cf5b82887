/*
 * Collects what the sources import, keeps the packages that name React or MobX as a peer, and
 * fails if the library list lacks one of them.
 */
import { existsSync, readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { testLibraries } from './libraries.ts'

/**
 * Relative paths and pure type imports are passed over; [^;] also takes line breaks, so an import
 * over several lines is found.
 */
const IMPORT = /^(?:import|export) (?!type )[^;]*? from '([^'.][^']*)'/gm

test('what shares React or MobX with the app is named among the libraries: tests would get a second one', () => {
  const list = (folder: string) =>
    readdirSync(folder, { recursive: true, encoding: 'utf8' }).map(file => join(folder, file))
  const files = [...list('src'), ...list('study-query')].filter(file => /\.tsx?$/.test(file))
  const imported = new Set(
    files.flatMap(file => Array.from(readFileSync(file, 'utf8').matchAll(IMPORT), match => match[1])),
  )
  const shares = (name: string) => {
    const [, folder] = /^(@[^/]+\/[^/]+|[^/]+)/.exec(name)!
    const description = `node_modules/${folder}/package.json`
    if (!existsSync(description) || name.includes('/locale/')) return false
    const { peerDependencies = {} } = JSON.parse(readFileSync(description, 'utf8')) as { peerDependencies?: object }
    return 'react' in peerDependencies || 'mobx' in peerDependencies
  }
  const shared = [...imported].filter(shares)
  // Were nothing found at all, the next check would pass on an empty list.
  expect(shared).toContain('@ariakit/react/menu')
  expect(shared.filter(name => !testLibraries.some(({ find }) => find.test(name)))).toEqual([])
})
