import { readFileSync } from 'node:fs'
import { fileURLToPath } from 'node:url'
import type { CompatData, Identifier, SupportStatement } from '@mdn/browser-compat-data'
import { BrowserName, MIN_BROWSER_VERSIONS } from '../../src/core/device/device-facts.ts'

/** The browsers of the compatibility data, each with the name of its oldest supported version. */
const BROWSERS = {
  chrome: BrowserName.Chrome,
  chrome_android: BrowserName.Chrome,
  edge: BrowserName.Edge,
  firefox: BrowserName.Firefox,
  firefox_android: BrowserName.Firefox,
  safari: BrowserName.Safari,
  safari_ios: BrowserName.Safari,
}
type Browser = keyof typeof BROWSERS
/** What the build writes its code for. */
export const BUILD_TARGET = [BrowserName.Chrome, BrowserName.Edge, BrowserName.Firefox, BrowserName.Safari].map(
  name => `${name}${MIN_BROWSER_VERSIONS[name]}`,
)

type Limits = Record<Browser, number>
export const BROWSER_IDS = Object.keys(BROWSERS) as Browser[]

/** Something that programs reach by name and that an oldest supported browser lacks. */
export type Feature = {
  /** From the global object: `['Array', 'prototype', 'at']`. */
  path: string[]
  /** Part of the language itself, not of what browsers add to it. */
  isLanguage: boolean
  /** Every current browser has it. */
  isCommon: boolean
  /** The number of the version that brought it. */
  since: Limits
}

/** "15.4" as a number that grows with the version; what isn't there yet is infinite. */
function toNumber(version: string | false | null | undefined): number {
  const [, major, minor = 0] = /^≤?(\d+)(?:\.(\d+))?/.exec(version || '') ?? []
  return major ? Number(major) * 1000 + Number(minor) : Infinity
}

const getSince = (support: SupportStatement | undefined): number =>
  Math.min(
    ...[support ?? []]
      .flat()
      .filter(entry => !entry.flags && !entry.prefix && !entry.alternative_name && !entry.version_removed)
      .map(entry => toNumber(entry.version_added)),
  )

/** Where a member of the data stands; undefined for what has no name there, such as an event. */
function getPath(owner: string, member: string, { __compat }: Identifier): string[] | undefined {
  if (!member || member === owner) return [owner]
  if (/_event$|^@@/.test(member)) return undefined
  if (member.endsWith('_static')) return [owner, member.slice(0, -'_static'.length)]
  // Only the language's data name static members like others; their chapters tell them apart.
  const chapter = [__compat?.spec_url].flat().join()
  if (chapter.includes('tc39.es') && !chapter.includes('.prototype')) return [owner, member]
  // All kinds of typed arrays inherit from one that has no name.
  return [owner === 'TypedArray' ? 'Int8Array' : owner, 'prototype', member]
}

const forEachBrowser = (find: (browser: Browser) => number): Limits =>
  Object.fromEntries(BROWSER_IDS.map(browser => [browser, find(browser)])) as Limits

const isIn = (versions: Limits, since: Limits) => BROWSER_IDS.every(browser => since[browser] <= versions[browser])

/** All that one of the oldest supported browsers lacks. */
export function findNewerFeatures(): Feature[] {
  // Read and not imported: loaders take seconds for twenty megabytes.
  const file = fileURLToPath(import.meta.resolve('@mdn/browser-compat-data'))
  const { browsers, javascript, api } = JSON.parse(readFileSync(file, 'utf8')) as CompatData
  const oldest = forEachBrowser(browser => toNumber(MIN_BROWSER_VERSIONS[BROWSERS[browser]]))
  const current = forEachBrowser(browser =>
    toNumber(Object.entries(browsers[browser].releases).find(([, { status }]) => status === 'current')?.[0]),
  )
  const features: Feature[] = []
  for (const area of [javascript.builtins, api]) {
    for (const [owner, members] of Object.entries(area)) {
      for (const [member, identifier] of Object.entries({ ...members, '': members }) as [string, Identifier][]) {
        const support = identifier.__compat?.support
        const path = support && getPath(owner, member, identifier)
        if (!path) continue
        const since = forEachBrowser(browser => getSince(support[browser]))
        if (isIn(oldest, since)) continue
        features.push({ path, isLanguage: area !== api, isCommon: isIn(current, since), since })
      }
    }
  }
  return features
}
