/** Reading a part of a blob by its address costs three times as much as reading the blob. */
const blobs = new Map<string, WeakRef<Blob>>()
const forgotten = new FinalizationRegistry<string>(url => blobs.delete(url))

export function createBlobAddress(blob: Blob): string {
  const url = URL.createObjectURL(blob)
  blobs.set(url, new WeakRef(blob))
  forgotten.register(blob, url)
  return url
}

/** What the address was made of; it may be gone unless somebody keeps it. */
export const findBlob = (url: string): Blob | undefined => blobs.get(url)?.deref()
