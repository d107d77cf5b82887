/*
 * Runs one table of cases through findPartner, each with what the tiles show beforehand, the id
 * about to be shown, its tile and the expected answer. The answer is written as partner id and
 * tile, or undefined where the tile beside is to be left alone.
 */
import { expect, test } from 'vitest'
import { BiPlaneImageType, TileName, ViewMode } from 'src/core/viewer/viewer-sources'
import type { ShownSource } from '../sources/viewer-source'
import { findPartner } from './plane-pairs'

const { Tile1, Tile2, Tile3 } = TileName

/**
 * The first letter of the id serves as the image type and the whole id as the instance id, so A1
 * and B1 refer to each other.
 */
const view = (id: string, partner: string) => ({
  id,
  viewMode: ViewMode.DicomBiPlane,
  store: {
    oPlane: { imageType: id[0] as BiPlaneImageType, sopInstanceId: id, referencedSopInstanceId: partner },
  } as ShownSource['store'],
})
const photo = { id: 'photo', viewMode: ViewMode.Image, store: null }
const sources = [view('A1', 'B1'), view('B1', 'A1'), view('A2', 'B2'), view('B2', 'A2'), photo]

test.each([
  ['the other view comes beside it', {}, 'A1', Tile1, 'B1 Tile2'],
  ['on either side', {}, 'A1', Tile2, 'B1 Tile1'],
  ['a pair gives way to the next one', { [Tile1]: 'A1', [Tile2]: 'B1' }, 'A2', Tile1, 'B2 Tile2'],
  ['what somebody has put together stays', { [Tile1]: 'A1', [Tile2]: 'A2' }, 'B1', Tile1, undefined],
  ['a photo stays', { [Tile2]: 'photo' }, 'A1', Tile1, undefined],
  ['other tiles stand for themselves', {}, 'A1', Tile3, undefined],
  ['a photo has no partner', {}, 'photo', Tile1, undefined],
])('%s', (_, shown, id, tile, expected) => {
  const partner = findPartner(sources, { sources: shown, active: tile }, id, tile)
  expect(partner ? `${partner.id} ${partner.tile}` : undefined).toBe(expected)
})
