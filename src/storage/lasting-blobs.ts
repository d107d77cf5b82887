const lasting = new WeakSet<Blob>()

/** Tells that nobody else has the bytes. A chosen file, or a part of one, may be changed or deleted by its owner. */
export const markAsLasting = (blob: Blob) => void lasting.add(blob)

export const isLasting = (blob: Blob): boolean => lasting.has(blob)
