import { sha256 } from 'src/core/bytes/sha256'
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

  hashBlob: async (blob: Blob): Promise<string> => sha256(await blob.arrayBuffer()),
}

export type MediaWork = typeof mediaWork
export type MediaCall = { name: keyof MediaWork; argument: any }
