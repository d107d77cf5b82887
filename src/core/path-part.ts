const CONTROL_OR_SEPARATOR = /[\u0000-\u001f\u007f/\\]/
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

/** The name itself, or an error that says which one was refused. */
export function pathPart(name: string | number): string {
  const part = String(name)
  if (!isPathPart(part)) throw new Error(`File name not allowed: ${JSON.stringify(part)}`)
  return part
}
