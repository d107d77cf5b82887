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
