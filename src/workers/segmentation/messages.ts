/** Every picture for the model and every mask of it has this size. */
export const SEGMENTATION_WIDTH = 256
export const SEGMENTATION_HEIGHT = 144

export type SegmenterRequest =
  { type: 'INIT' } | { type: 'SEGMENT'; bitmap: ImageBitmap; timestampMs: number } | { type: 'CLEANUP' }

export type SegmenterAnswer =
  | { type: 'INIT_DONE' }
  /** `maskBytes`: 255 where the person is for certain, row by row from the top. */
  | { type: 'MASK'; maskBytes: Uint8Array<ArrayBuffer>; timestampMs: number }
  | { type: 'ERROR'; error: string }
