/** Enough to tell ids, hashes and states apart by eye. */
export const shorten = (text: string | null | undefined) => text?.slice(0, 3) ?? ''
