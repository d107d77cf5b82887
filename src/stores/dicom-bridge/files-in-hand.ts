type Hold = { userId: string; owner: object; end: Promise<void>; letGo: () => void }

/** What is being made a message of, by path: users of this device may share a folder, and each file has one sender. */
const inHand = new Map<string, Hold>()

/** Ends when another user has let go of the file; undefined where none has it. */
export function waitForFile(path: string, userId: string): Promise<void> | undefined {
  const hold = inHand.get(path)
  return hold && hold.userId !== userId ? hold.end : undefined
}

/** False, without any work, for a file that another user has in hand. One's own was left behind by an earlier session. */
export async function takeInHand(
  path: string,
  userId: string,
  owner: object,
  work: () => Promise<boolean>,
): Promise<boolean> {
  if (waitForFile(path, userId)) return false
  let resolve!: () => void
  const end = new Promise<void>(done => (resolve = done))
  const letGo = () => {
    if (inHand.get(path) === hold) inHand.delete(path)
    resolve()
  }
  const hold: Hold = { userId, owner, end, letGo }
  inHand.set(path, hold)
  try {
    return await work()
  } finally {
    letGo()
  }
}

/** Work that has lost its session may never end. */
export function letGoOfFiles(owner: object) {
  for (const hold of [...inHand.values()]) if (hold.owner === owner) hold.letGo()
}

type Sent = { type: string; hash: string; userId: string }

/** What has been sent, at least to some, and still lies there, by path: other software may keep it from being deleted. */
const sent = new Map<string, Sent>()

export const keepSent = (path: string, file: Sent) => void sent.set(path, file)
export const dropSent = (path: string) => void sent.delete(path)

/** Another file may have taken the place of the one that was sent. */
export function isSentByAnother(path: string, hash: string, userId: string): boolean {
  const file = sent.get(path)
  return file?.hash === hash && file.userId !== userId
}

/** `paths`: all that still lie in an inbox. */
export function forgetSent(type: string, paths: readonly string[]) {
  for (const [path, file] of sent) if (file.type === type && !paths.includes(path)) sent.delete(path)
}
