import { expect, it } from 'vitest'
import packageFile from '../../../package.json'
import { BUILD_CONFIG } from './build-config'
import { compareVersions } from './versions'

it.each([
  ['120.0.6099.109', '103.0', 1],
  ['15.0', '15.0', 0],
  ['15', '15.0.0', 0],
  ['102.9', '103.0', -1],
  ['1.10.0', '1.9.9', 1],
  ['1.2.0-beta', '1.2.0', -1],
  ['1.2.0-beta.2', '1.2.0-beta.10', -1],
  ['1.2.0-beta.1', '1.2.0-beta', 1],
  ['1.2.0-1', '1.2.0-alpha', -1],
  ['1.2.0+5', '1.2.0', 0],
  ['', '1.0', NaN],
  ['1.2.3.4.5', '1.0', NaN],
  ['1.0', 'latest', NaN],
])('%s against %s', (a, b, order) => {
  expect(compareVersions(a, b)).toBe(order)
})

it('the app reports the version of its package', () => {
  expect(BUILD_CONFIG.VERSION).toBe(packageFile.version)
})
