/** A stored JSON text as its value. A damaged one counts as absent: what is stored beside it stays readable. */
export function readJson(text: string): any {
  try {
    return JSON.parse(text)
  } catch {
    console.error('A stored value is no valid JSON') // the error itself would quote from it
    return undefined
  }
}
