declare module 'dicom-character-set' {
  /** Fails for a character set, and for a change of it inside the text, that it doesn't know. */
  export function convertBytes(characterSet: string, bytes: Uint8Array, options?: { vr?: string }): string
}
