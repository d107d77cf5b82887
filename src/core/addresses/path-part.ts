const CONTROL_OR_SEPARATOR = /[\p{Cc}/\\]/u
const ONLY_DOTS = /^\.+$/
/** Windows opens a device under these names, whatever ending follows. */
const DEVICE = /^(con|prn|aux|nul|com\d|lpt\d)(\.|$)/i

/** Whether a name from a peer, a file or a user stands for exactly one entry of its directory. */
export function isPathPart(name: unknown): name is string {
  return (
    typeof name === 'string' &&
    name !== '' &&
    !CONTROL_OR_SEPARATOR.test(name) &&
    !ONLY_DOTS.test(name) &&
    !DEVICE.test(name)
  )
}

/** The directory's path with the names below it; a name that could leave it is refused with an error. */
export function joinPath(directory: string, ...names: (string | number)[]): string {
  for (const name of names) {
    if (!isPathPart(String(name))) throw new Error(`File name not allowed: ${JSON.stringify(name)}`)
  }
  return [directory, ...names].join('/')
}
