/** The digest in lower-case hexadecimal digits; of a text that of its UTF-8 bytes. */
export async function sha256(data: string | BufferSource): Promise<string> {
  const digest = await crypto.subtle.digest('SHA-256', typeof data === 'string' ? new TextEncoder().encode(data) : data)
  return Array.from(new Uint8Array(digest), byte => byte.toString(16).padStart(2, '0')).join('')
}
