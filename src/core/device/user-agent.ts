/** What a user agent tells of the browser, its system and the kind of device. */
export type UserAgent = {
  browser: { name?: string; version?: string }
  os: { name?: string; version?: string }
  device: { type?: string; vendor?: string; model?: string }
}

type Sign = readonly [name: string, pattern: RegExp]

/** The first that fits counts: most browsers also name those that they want to be taken for. */
const BROWSERS: readonly Sign[] = [
  ['Samsung Internet', /\bSamsungBrowser\/([\d.]+)/],
  ['Edge', /\bEdg(?:e|A|iOS)?\/([\d.]+)/],
  ['Opera', /\b(?:OPR|Opera|OPiOS|OPT)\/([\d.]+)/],
  ['Yandex', /\bYaBrowser\/([\d.]+)/],
  ['Brave', /\bBrave(?: Chrome)?\/([\d.]+)/],
  ['Firefox', /\b(?:Firefox|FxiOS)\/([\d.]+)/],
  ['Chrome', /\b(?:Headless)?(?:Chrome|CriOS)\/([\d.]+)/],
  ['Safari', /\bVersion\/([\d.]+).*\bSafari\//],
]
const SYSTEMS: readonly Sign[] = [
  ['Windows', /\bWindows NT (\d+)/],
  ['iOS', /\b(?:iPhone|iPad|iPod).*?\bOS ([\d_]+)/],
  ['Android', /\bAndroid ?([\d.]*)/],
  ['Mac OS', /\bMac OS X ([\d_.]+)/],
  ['Chromium OS', /\bCrOS \S+ ([\d.]+)/],
  ['Ubuntu', /\bUbuntu\b()/],
  ['Linux', /\bLinux\b()/],
]

function find(signs: readonly Sign[], userAgent: string) {
  for (const [name, pattern] of signs) {
    const match = pattern.exec(userAgent)
    if (match) return { name, version: match[1].replaceAll('_', '.') }
  }
  return {}
}

function findType(userAgent: string): string | undefined {
  if (/\biPad\b|\bTablet\b|\bAndroid\b(?!.*\bMobile\b)/.test(userAgent)) return 'tablet'
  return /\bMobile\b|\biPhone\b/.test(userAgent) ? 'mobile' : undefined
}

/** Enough for a browser, and small: the first visit waits for it. Apps ask UAParser.js, which knows phones by name. */
export const readUserAgent = (userAgent: string): UserAgent => ({
  browser: find(BROWSERS, userAgent),
  os: find(SYSTEMS, userAgent),
  device: { type: findType(userAgent) },
})
