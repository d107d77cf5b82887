const TABLE = Uint32Array.from({ length: 256 }, (_, byte) => {
  let value = byte
  for (let bit = 0; bit < 8; bit++) value = value & 1 ? (value >>> 1) ^ 0xedb88320 : value >>> 1
  return value
})

/** The checksum of a text's UTF-8 bytes, as eight hexadecimal digits. */
export function crc32(text: string): string {
  const value = new TextEncoder()
    .encode(text)
    .reduce((sum, byte) => (sum >>> 8) ^ TABLE[(sum ^ byte) & 255], 0xffffffff)
  return (~value >>> 0).toString(16).padStart(8, '0')
}
