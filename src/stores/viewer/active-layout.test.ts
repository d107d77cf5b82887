import { expect, test } from 'vitest'
import { Modality } from 'src/core/viewer/dicom-kinds'
import { getFirstLayout } from './active-layout'
import { getDefaultBinds } from './tools/default-binds'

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
  expect(getFirstLayout(modality, getDefaultBinds(modality), series, 400)).toBe('LayoutOneTile')
})
