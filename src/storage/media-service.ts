import { getBase64FromBlob } from 'src/core/bytes/data-url'
import * as addresses from './media/addresses'
import * as bytes from './media/bytes'
import * as digests from './media/digests'
import * as mimeTypes from './media/mime-types'
import * as pictures from './media/pictures'
import * as streams from './media/streams'
import * as thumbnails from './media/thumbnails'

/** Devices and their streams, pictures and thumbnails, types, digests and parts of files. */
export const MediaService = {
  ...streams,
  ...pictures,
  ...thumbnails,
  ...mimeTypes,
  ...digests,
  ...addresses,
  ...bytes,
  getBase64FromBlob,
}
