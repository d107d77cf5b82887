import type { DirContentEntry } from './files-api'

/** What lies in the folder that these names lead to; nothing where there is none. `list` reads one folder. */
export async function listBelow(
  list: (path?: string) => Promise<DirContentEntry[]>,
  path: string | undefined,
  ...names: string[]
): Promise<DirContentEntry[]> {
  const entries = await list(path)
  const [name, ...others] = names
  if (name === undefined) return entries
  const next = entries.find(entry => entry.isDir && entry.name === name)
  return next ? listBelow(list, next.path, ...others) : []
}
