const VERSION = /^(\d+(?:\.\d+){0,3})(?:-([\w.-]+))?(?:\+[\w.-]+)?$/

function compareTexts(a: string, b: string): number {
  return a < b ? -1 : Number(a > b)
}

function comparePreRelease(a: string, b: string): number {
  if (!a || !b) return Number(!a) - Number(!b) // the finished version is newer than what led to it
  const [left, right] = [a.split('.'), b.split('.')]
  for (let i = 0; i < Math.max(left.length, right.length); i++) {
    const [l, r] = [left[i], right[i]]
    if (l === r) continue
    if (l === undefined || r === undefined) return l === undefined ? -1 : 1
    const [lNumeric, rNumeric] = [/^\d+$/.test(l), /^\d+$/.test(r)]
    if (lNumeric !== rNumeric) return lNumeric ? -1 : 1
    return lNumeric ? Math.sign(Number(l) - Number(r)) : compareTexts(l, r)
  }
  return 0
}

/**
 * Order of two versions of one to four numeric parts: -1, 0 or 1. A missing part counts as 0.
 * A text that is no version gives NaN, so that every question asked of the result is answered with no.
 */
export function compareVersions(a: string, b: string): number {
  const [left, right] = [VERSION.exec(a), VERSION.exec(b)]
  if (!left || !right) return NaN
  const [leftParts, rightParts] = [left[1].split('.'), right[1].split('.')]
  for (let i = 0; i < 4; i++) {
    const difference = Number(leftParts[i] ?? 0) - Number(rightParts[i] ?? 0)
    if (difference) return Math.sign(difference)
  }
  return comparePreRelease(left[2] ?? '', right[2] ?? '')
}
