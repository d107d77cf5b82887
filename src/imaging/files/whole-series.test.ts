/*
 * Lays different damaged files beside the same four images and checks which series
 * findIncompleteSeries then names.
 */
import { expect, test } from 'vitest'
import { findIncompleteSeries } from './whole-series'

/**
 * Series A and B share the folder disc/a/, so a file there that tells no series puts both in
 * doubt, but neither C nor D.
 */
const IMAGES = [
  { path: 'disc/a/1', series: 'A' },
  { path: 'disc/a/2', series: 'B' },
  { path: 'disc/b/1', series: 'C' },
  { path: 'loose', series: 'D' },
]

test.each([
  ['nothing', [], []],
  ['an image that tells its series', [{ path: 'disc/a/3', series: 'A' }], ['A']],
  ['an image of a series without others', [{ path: 'disc/a/3', series: 'X' }], ['X']],
  ['a file that tells nothing', [{ path: 'disc/a/3' }], ['A', 'B']],
  ['an object that belongs to no series', [{ path: 'disc/a/3', series: '' }], []],
  ['a file in a folder without images', [{ path: 'disc/viewer.exe' }], []],
  ['a file that lay in no folder', [{ path: 'other' }], ['D']],
])('%s is damaged', (_, damaged, incomplete) => {
  expect([...findIncompleteSeries(IMAGES, damaged)].sort()).toEqual(incomplete)
})
