import { getBase64FromBlob } from 'src/core/bytes/data-url'

/** What crosses a phone's native bridge as one text. */
const BLOB_SLICE_SIZE = 25 * 1024 * 1024
const GROUP_SIZE = 5

export const getBase64FromArrayBufferFile = (buffer: ArrayBuffer) => getBase64FromBlob(new Blob([buffer]))

/** Of a base64 text or a data URL. */
export function getArrayBufferFromBase64(text: string): ArrayBuffer {
  return Uint8Array.from(atob(text.slice(text.lastIndexOf(',') + 1)), letter => letter.charCodeAt(0)).buffer
}

export const getChunkFromBlob = (blob: Blob, offset: number, length: number) => blob.slice(offset, offset + length)

export function sliceBlobToChunks(blob: Blob, size = BLOB_SLICE_SIZE): Blob[] {
  return Array.from({ length: Math.ceil(blob.size / size) }, (_, i) => getChunkFromBlob(blob, i * size, size))
}

export function sliceArrayToChunks<T>(list: readonly T[]): T[][] {
  const count = Math.ceil(list.length / GROUP_SIZE)
  return Array.from({ length: count }, (_, i) => list.slice(i * GROUP_SIZE, (i + 1) * GROUP_SIZE))
}

/** By name: a file may come from another window. */
const constructorName = (value: unknown) => (value as object | null | undefined)?.constructor?.name

export const isFile = (value: unknown): value is File => constructorName(value) === 'File'

export const isBlob = (value: unknown): value is Blob =>
  value instanceof Blob || isFile(value) || constructorName(value) === 'Blob'
