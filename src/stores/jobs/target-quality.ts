/** How good the link to one device of one user is: 1 (best) to 9. */
export type TargetQuality = { quality: number; unblockAt: number | null; blocksCount: number }
