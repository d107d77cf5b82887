/** Without signs that would make "gpj.exe" look like "exe.jpg"; marks that only order mixed writing stay. */
export const removeOverrides = (name: string) => name.replace(/[\u202a-\u202e\u2066-\u2069]/g, '')

/** What a file is called in a message: no two have the same name, the later ones get a number. */
export function getOwnNames(taken: Iterable<string>, names: readonly string[]): string[] {
  const used = new Set(taken)
  return names.map(given => {
    const name = removeOverrides(given)
    const [, base, ending] = /^([^.]*)(.*)$/s.exec(name)!
    let own = name
    for (let number = 1; used.has(own); number++) own = `${base} (${number})${ending}`
    used.add(own)
    return own
  })
}
