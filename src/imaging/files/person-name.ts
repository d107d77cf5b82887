/** The parts of the first way in which a name is written that says anything: others follow in other scripts. */
function splitName(value: string): string[] {
  const group = value.split('=').find(text => /[^\s^]/.test(text)) ?? ''
  return group.split('^').map(part => part.trim())
}

/** "Doe^John^Q^Dr^Jr" as people write it: Dr John Q Doe, Jr. */
export function formatDicomPersonName(value: string): string {
  const [family, given, middle, prefix, suffix] = splitName(value)
  const name = [prefix, given, middle, family].filter(Boolean).join(' ')
  return suffix ? `${name}, ${suffix}` : name
}

/** "Doe^John^Q" as lists have it: Doe, John. */
export function listDicomPersonName(value: string): string {
  return splitName(value).slice(0, 2).filter(Boolean).join(', ')
}
