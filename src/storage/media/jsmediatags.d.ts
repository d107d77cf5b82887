/**
 * Types for the prebuilt jsmediatags bundle: `read` answers through one of two callbacks, and
 * `picture` may be absent.
 */
declare module 'jsmediatags/dist/jsmediatags.min.js' {
  type Tags = { picture?: { format: string; data: number[] } }
  type Callbacks = { onSuccess(result: { tags: Tags }): void; onError(error: { type: string; info: string }): void }
  const reader: { read(file: Blob, callbacks: Callbacks): void }
  export default reader
}
