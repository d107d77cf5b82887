export type SelectOption = {
  label: string
  /** Finds it too. */
  alias?: string
  value: string
  /** Belongs to the option before it. */
  isChild?: boolean
  /** Stands before the others, with a line after the last one. */
  isPreferred?: boolean
  /** Country code. */
  flagCode?: string
}

/** What is compared: "German (Deutsch)" is found by both words, "Köln" by "koln". */
export const toSearchKey = (text: string): string =>
  text.replace(/[()]/g, '').normalize('NFD').replace(/\p{M}/gu, '').toLowerCase()

const LETTER = /[\p{L}\p{N}]/u

/** 3: the whole text, 2: its start, 1: the start of a word in it, 0: not found. */
function rankMatch(key: string, wanted: string): number {
  if (key.startsWith(wanted)) return key.length === wanted.length ? 3 : 2
  for (let at = key.indexOf(wanted, 1); at > 0; at = key.indexOf(wanted, at + 1)) {
    if (!LETTER.test(key[at - 1])) return 1
  }
  return 0
}

export type OptionSearch = (text: string) => readonly SelectOption[]

/**
 * Ranks options by how well they match. The keys are made once, at the first search. With `sorted`, equal matches stand
 * in the order of their texts and preferred options come first; otherwise the list's own order stays.
 */
export function createOptionSearch(options: readonly SelectOption[], sorted = false): OptionSearch {
  let entries: { option: SelectOption; key: string; alias: string }[] | undefined
  return text => {
    const wanted = toSearchKey(text.trim())
    if (!wanted) return options
    if (!entries) {
      entries = options.map(option => ({
        option,
        key: toSearchKey(option.label),
        alias: toSearchKey(option.alias ?? ''),
      }))
      if (sorted) entries.sort((a, b) => a.key.localeCompare(b.key))
    }
    const ranks: SelectOption[][] = [[], [], [], []]
    for (const { option, key, alias } of entries)
      ranks[Math.max(rankMatch(key, wanted), rankMatch(alias, wanted))].push(option)
    const found = [...ranks[3], ...ranks[2], ...ranks[1]]
    return sorted ? found.sort((a, b) => Number(b.isPreferred ?? false) - Number(a.isPreferred ?? false)) : found
  }
}
