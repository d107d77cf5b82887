/*
 * Merges four sets of methods into one object, whose keys are the names a call can carry, so they
 * must differ between the sets.
 */
import { blobWork } from './blob-work'
import { pictureWork } from './picture-work'
import { receivedWork } from './received-work'
import { segmentDigests } from './segment-digests'

/** What the media worker does. */
export const mediaWork = {
  ...blobWork,
  ...pictureWork,
  ...receivedWork,
  ...segmentDigests,
}

export type MediaWork = typeof mediaWork
export type MediaCall = { name: keyof MediaWork; argument: any }
