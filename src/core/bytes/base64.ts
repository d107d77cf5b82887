/**
 * Converts between bytes and base64 through strings with one character per byte, since `btoa`
 * throws for a character above 255 and `atob` returns none.
 */
export function toBase64(bytes: Uint8Array): string {
  let text = ''
  for (const byte of bytes) text += String.fromCharCode(byte)
  return btoa(text)
}

/** By the text's UTF-8 bytes. */
export const textToBase64 = (text: string) => toBase64(new TextEncoder().encode(text))

export function fromBase64(text: string): Uint8Array<ArrayBuffer> {
  const letters = atob(text)
  const bytes = new Uint8Array(letters.length)
  for (let i = 0; i < letters.length; i++) bytes[i] = letters.charCodeAt(i)
  return bytes
}
