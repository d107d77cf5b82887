/*
 * Checks file tiles and link cards the way a message meets them: each is made as a string, parsed,
 * and then read as an element. The cases cover sizes and pictures, the facts of a series, playing
 * times, markup in names and titles, and the change of shape by `resizeTiles`. Most tiles start
 * from one PDF without a picture, and each test overrides only the fields it is about.
 */
import { AttachmentType, GridLayout, GridSize } from 'src/core/media/file-types'
import { expect, test } from 'vitest'
import { SopClassType } from 'src/core/viewer/dicom-kinds'
import type { DicomMetadata } from 'src/storage/records'
import { parseHtml } from '../draft-html'
import { createFileTile, type FileTileData } from './file-tile'
import { createLinkTile } from './link-tile'
import { resizeTiles } from './resize-tiles'

/**
 * The name would become a second image if it were ever parsed as markup, which a later test counts
 * on.
 */
const FILE: FileTileData = {
  id: 'f1',
  url: 'blob:1',
  name: '<img src=x onerror=alert(1)>.pdf',
  attachmentType: AttachmentType.PDF,
  mimeType: 'application/pdf',
  createThumbnail: false,
}
/**
 * Gives 50 by 100 pixels; the medium square below gives 150 by 150.
 */
const SMALL_PORTRAIT = { layout: GridLayout.Portrait, size: GridSize.Small }
const MEDIUM_SQUARE = { layout: GridLayout.Square, size: GridSize.Medium }

/**
 * Parsing the string again matters: a name that was badly escaped would only show itself as extra
 * elements after this step.
 */
function makeFileTile(data: Partial<FileTileData>, grid = MEDIUM_SQUARE, isIosApp = false): HTMLElement {
  const body = parseHtml(createFileTile({ ...FILE, ...data }, { grid, isIosApp, label: 'Actions', use24Hours: true }))
  return body.firstElementChild as HTMLElement
}

const audio = { attachmentType: AttachmentType.Audio, mimeType: 'audio/mpeg', createThumbnail: true }
const image = { attachmentType: AttachmentType.Image, mimeType: 'image/png', createThumbnail: true }
const video = { attachmentType: AttachmentType.Video, mimeType: 'video/mp4', createThumbnail: true }
const cover = { thumbnailUrl: 'blob:cover' }

// Each row holds a title, the data, the grid, whether it is the iOS app, the expected width and
// height, and a pattern for the picture's address. An empty height means that no height is
// written. Sounds without a cover are always medium landscape, 150 by 84.375 (150 × 9 / 16), even
// in a small portrait grid.
test.each([
  ['a file without picture', {}, MEDIUM_SQUARE, false, '150px', '', /^data:image\/gif/],
  ['an image that is its own picture', image, MEDIUM_SQUARE, false, '150px', '150px', /^blob:1$/],
  ['an image with a smaller one', { ...image, ...cover }, SMALL_PORTRAIT, false, '50px', '100px', /^blob:cover$/],
  [
    'an image without wish for a picture',
    { ...image, createThumbnail: false },
    MEDIUM_SQUARE,
    false,
    '150px',
    '',
    /^data/,
  ],
  ['a sound', audio, SMALL_PORTRAIT, false, '150px', '84.375px', /sound/],
  ['a recording', { ...audio, isAudioCreatedInQuorl: true }, MEDIUM_SQUARE, false, '150px', '84.375px', /recording/],
  ['a sound with a cover', { ...audio, ...cover }, MEDIUM_SQUARE, false, '150px', '150px', /^blob:cover$/],
  ['a film', { ...video, ...cover }, MEDIUM_SQUARE, false, '150px', '150px', /^blob:cover$/],
  ['a film without picture', video, MEDIUM_SQUARE, false, '150px', '', /^data:image\/gif/],
  ['a film in the iOS app', { ...video, ...cover }, MEDIUM_SQUARE, true, '150px', '150px', /^data:image\/svg/],
] as const)('%s has its size and picture', (_, data, grid, isIosApp, width, height, picture) => {
  const tile = makeFileTile(data, grid, isIosApp)
  expect([tile.style.width, tile.style.height]).toEqual([width, height])
  expect(tile.querySelector('img')?.getAttribute('src')).toMatch(picture)
  // The expected height serves as a flag as well: only tiles with a picture have one, and only
  // those carry the attribute.
  expect(tile.dataset.hasThumbnail).toBe(height ? 'true' : undefined)
})

test('a series tells whose it is, which one, and how many images it has', () => {
  // Months count from 0 in `Date`, so 10 is November and 4 is May. Local times are used, so the
  // expected texts hold in any time zone.
  const dicomMetadata: DicomMetadata = {
    ...{ patientName: '<b>Şahin</b>, Gül', patientBirthDate: new Date(1961, 10, 2).getTime(), patientSex: 'F' },
    ...{ studyId: '1', studyDescription: 'CT thorax', seriesId: '2', seriesDescription: 'Lung', seriesLength: 312 },
    ...{ seriesDate: new Date(2025, 4, 13, 11, 24, 8).getTime(), modality: 'CT', sopClassId: '3' },
    sopClassType: SopClassType.Default,
  }
  // Reads the texts in the order of the document: the patient's group of name, sex with birth
  // date, and study, then the time, the description and the number of images. That puts the time
  // at index 3.
  const readFacts = (tile: HTMLElement) =>
    Array.from(tile.querySelectorAll('.dicomMetadataSubContainer > span'), ({ textContent }) => textContent)
  const patient = ['<b>Şahin</b>, Gül', 'F - 02.11.1961']
  const series = { attachmentType: AttachmentType.MedicalImage, createThumbnail: true, thumbnailUrl: 'blob:2' }
  const tile = makeFileTile({ ...series, dicomMetadata })
  expect([tile.dataset.dicom, readFacts(tile)]).toEqual([
    'true',
    [...patient, 'CT thorax', '13.05.2025, 11:24:08', 'Lung', '312'],
  ])
  // A series stored at local midnight is taken to have a day but no time of day, so only the day
  // is written.
  const dayOnly = { ...dicomMetadata, seriesDate: new Date(2025, 4, 13).getTime() }
  expect(readFacts(makeFileTile({ ...series, dicomMetadata: dayOnly }))[3]).toBe('13.05.2025')
  // Without a date, and with study, description and number left out for a report, only the
  // patient's two texts remain.
  const report = { ...dicomMetadata, sopClassType: SopClassType.SR, seriesDate: undefined }
  const reportTile = makeFileTile({ ...series, dicomMetadata: report })
  expect([reportTile.dataset.dicomKind, readFacts(reportTile)]).toEqual(['SR', patient])

  const body = document.createElement('body')
  // Moves the tile out of its parsed body. The facts are resized along with it, and a small
  // portrait has font size 0, which hides them.
  body.append(tile)
  resizeTiles(body, SMALL_PORTRAIT)
  expect(body.querySelector<HTMLElement>('.dicomMetadataContainer')!.style.fontSize).toBe('0px')
})

test('what can be played tells how long, where it has a picture', () => {
  // 67,400 milliseconds are 1 minute and 7.4 seconds. With a picture the name stands only in
  // attributes, so the time is all the text there is; without one the time is left out and the
  // name is shown.
  const film = { ...video, ...cover, playingTime: 67_400 }
  expect(makeFileTile(film).textContent).toBe('01:07')
  expect(makeFileTile({ ...film, createThumbnail: false }).textContent).toBe(FILE.name)
})

test('a name from anywhere is text', () => {
  const tile = makeFileTile({})
  // The one image is the placeholder of a tile without a picture.
  expect(tile.querySelectorAll('img')).toHaveLength(1)
  expect([tile.textContent, tile.dataset.name]).toEqual([FILE.name, FILE.name])
})

test('a card tells everything in its attributes, and its texts are text', () => {
  const title = '<script>alert(1)</script>'
  const html = createLinkTile('l1', { url: 'https://example.org/', title }, SMALL_PORTRAIT, 'Actions')
  const card = parseHtml(html).firstElementChild as HTMLElement
  // Compared as a whole string, so the order of the classes counts too.
  expect(card.className).toBe('linkPreviewContainer not-editable portrait small linkPreviewCompact linkPreviewNoImage')
  expect([card.style.width, card.style.height]).toEqual(['50px', '100px'])
  expect(card.dataset).toMatchObject({ linkPreviewUrl: 'https://example.org/', linkPreviewTitle: title })
  expect([card.querySelector('script'), card.querySelector('.linkPreviewTitle')?.textContent]).toEqual([null, title])
})

test('tiles take the shape that somebody has just chosen; sounds keep theirs', () => {
  const body = document.createElement('div')
  body.append(makeFileTile(image), makeFileTile(audio), makeFileTile({}))
  // This writes out and parses again what was appended before, so the earlier elements are
  // replaced by equal ones. The tiles are therefore read from `body.children` afterwards.
  body.innerHTML += createLinkTile('l1', { url: 'https://example.org/' }, MEDIUM_SQUARE, '')
  resizeTiles(body, SMALL_PORTRAIT)
  const sizes = Array.from(body.children, tile => (tile as HTMLElement).style).map(
    ({ width, height }) => width + height,
  )
  // In order: the image, the sound that keeps its shape, the file without a picture, which has a
  // width and no height, and the card.
  expect(sizes).toEqual(['50px100px', '150px84.375px', '100px', '50px100px'])
  expect(body.lastElementChild!.className).toContain('portrait small linkPreviewCompact')
})
