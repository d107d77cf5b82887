/** Older browsers can't take its memory. */
type GivenBuffer = ArrayBuffer & { transfer?(size: number): ArrayBuffer }

/** Frees it now, for good: left to itself, a browser piles up what nobody uses any more. */
export function freeMemory(buffer: ArrayBuffer) {
  ;(buffer as GivenBuffer).transfer?.(0)
}
