/*
 * Builds the card that stands for a link and returns it as an HTML string to be put into a
 * message. What the page says of itself goes in twice: as `data-` attributes, which are what gets
 * sent, and as elements that show it. The classes carry the chosen layout and size, and mark small
 * cards and those without an image. Apart from the address, a value that is undefined or empty
 * leaves no attribute and no element behind.
 */
import { GridSize } from 'src/core/media/file-types'
import { getGridResolution } from '../../communication/grid-resolution'
import type { TileGrid } from './file-tile'
import { createElementMaker } from './make-element'
import { LINK_BUTTON, LINK_TILE, NOT_EDITABLE } from './tile-classes'

/** What a page says of itself. The pictures lie in the message: nobody who reads it asks the page for them. */
export type LinkPreviewData = {
  url: string
  title?: string
  siteName?: string
  favicon?: string
  description?: string
  image?: string
}

/**
 * A small portrait card gets "portrait small". `resizeTiles` removes and adds the same lower-case
 * names, so both have to change together.
 */
const getGridClasses = ({ layout, size }: TileGrid) => `${layout.toLowerCase()} ${size.toLowerCase()}`

/** The card in the message being written. Only its `data-` attributes are sent. */
export function createLinkTile(id: string, data: LinkPreviewData, grid: TileGrid, label: string): string {
  const { url, title, siteName, favicon, description, image } = data
  const make = createElementMaker()
  // The text becomes a text node, so markup in it is shown as typed. The null for a missing text
  // is dropped by the element maker.
  const addText = (name: string, text: string | undefined) =>
    text ? make('span', { class: `linkPreview${name}`, title: text }, text) : null
  const { width, height } = getGridResolution(grid.size, grid.layout)
  const classes = [LINK_TILE, NOT_EDITABLE, getGridClasses(grid)]
  if (grid.size === GridSize.Small) classes.push('linkPreviewCompact')
  if (!image) classes.push('linkPreviewNoImage')
  // Without a site name the favicon isn't shown either, though its attribute is still written. An
  // empty name makes this '' and a missing one undefined; `site || null` below turns both into
  // null, the one value that the maker filters out.
  const site =
    siteName &&
    make(
      'span',
      { class: 'linkPreviewSite' },
      favicon ? make('img', { class: 'linkPreviewFavicon', src: favicon, alt: '' }) : null,
      addText('SiteName', siteName),
    )
  const tile = make(
    'span',
    {
      id,
      class: classes.join(' '),
      contenteditable: 'false',
      'data-link-preview-url': url,
      style: `width: ${width}px; height: ${height}px;`,
      'data-link-preview-title': title || undefined,
      'data-link-preview-site-name': siteName || undefined,
      'data-link-preview-favicon': favicon || undefined,
      'data-link-preview-description': description || undefined,
      'data-link-preview-image': image || undefined,
    },
    image ? make('img', { class: 'linkPreviewImage', src: image, alt: '', loading: 'lazy' }) : null,
    make(
      'span',
      { class: 'linkPreviewContent' },
      site || null,
      addText('Title', title),
      addText('Description', description),
      make(
        'span',
        { class: 'linkPreviewUrl', title: url },
        make('span', { class: 'linkPreviewLinkIcon icon-link' }),
        url,
      ),
      make('button', { type: 'button', draggable: 'false', class: LINK_BUTTON, 'aria-label': label }),
    ),
  )
  return tile.outerHTML
}
