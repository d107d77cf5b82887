import { execFileSync } from 'node:child_process'
import { findProgram, installSystemPackages } from './system-packages.ts'

export const findFirefox = () => process.env.FIREFOX_PATH || findProgram('firefox-esr', 'firefox')

/** Installs Firefox where this process may, and says what to install where it may not. */
export function provideFirefox() {
  if (!findFirefox()) installSystemPackages(['firefox-esr'], 'A second browser')
}

/** Makes Firefox a device among others: one with a camera, that others find on a machine without a network. */
export const FIREFOX_SETTINGS = {
  'intl.accept_languages': 'en-US',
  'media.navigator.permission.disabled': true,
  'media.navigator.streams.fake': true,
  'media.peerconnection.ice.obfuscate_host_addresses': false,
}

/** The processes that draw its pages, by the browser's own. */
export function listPages(browser: number): number[] {
  const rows = execFileSync('ps', ['-eo', 'pid=,ppid=,args='], { encoding: 'utf8', maxBuffer: 1e8 }).trim().split('\n')
  const processes = rows
    .map(row => /^\s*(\d+)\s+(\d+) (.*)/.exec(row)!)
    .map(([, pid, parent, args]) => ({ pid, parent, args }))
  const starters = new Set([`${browser}`])
  for (const { pid, parent, args } of processes)
    if (parent === `${browser}` && args.endsWith(' forkserver')) starters.add(pid)
  return processes
    .filter(({ parent, args }) => starters.has(parent) && args.endsWith(' tab'))
    .map(({ pid }) => Number(pid))
}
