/*
 * Checks which layout images open in, given the user's choice, the number of series of the same
 * kind and the width available.
 */
import { expect, test } from 'vitest'
import { Modality } from 'src/core/viewer/dicom-kinds'
import { ViewMode } from 'src/core/viewer/viewer-sources'
import { chooseLayout, getFirstLayout } from './active-layout'
import { getDefaultBinds } from './tools/default-binds'

// The series cap the tiles: three still need the four-tile layout, two fit into two.
test.each([
  [Modality.CT, 9, 'LayoutFourTiles'],
  [Modality.CT, 3, 'LayoutFourTiles'],
  [Modality.CT, 2, 'LayoutTwoTiles'],
  [Modality.CT, 1, 'LayoutOneTile'],
  [Modality.CT, 0, 'LayoutOneTile'],
  [Modality.MG, 9, 'LayoutTwoTiles'],
  [Modality.DX, 9, 'LayoutOneTile'],
])('%s, one of %i series', (modality, series, layout) => {
  expect(getFirstLayout(modality, getDefaultBinds(modality), series, 900)).toBe(layout)
  // Two tiles of at least 280 pixels need 560, so 400 leaves room for one whatever the modality.
  expect(getFirstLayout(modality, getDefaultBinds(modality), series, 400)).toBe('LayoutOneTile')
})

test('photos open in the layout that somebody has chosen for them', () => {
  const binds = { ...getDefaultBinds(Modality.Default), ActionsLayout: { LayoutFourTiles: true } }
  const choose = (...modes: ViewMode[]) => {
    const all = modes.map(viewMode => ({ viewMode }))
    return chooseLayout({ getUserSettingsModalityBinds: () => binds }, all[0], all, 900)
  }
  const { CsImage, Text } = ViewMode
  expect(choose(CsImage, CsImage, CsImage)).toBe('LayoutFourTiles')
  // Only one photo is among the three, and texts don't count towards its tiles.
  expect(choose(CsImage, Text, Text)).toBe('LayoutOneTile')
  expect(choose(Text, CsImage, CsImage)).toBe('LayoutOneTile')
})
