export const messageOf = (error: unknown) => (error as Error | undefined)?.message || String(error)

/** The message of a failure, which people are shown; nothing when the work is done. */
export async function errorText(work: () => Promise<unknown>): Promise<string | undefined> {
  try {
    await work()
    return undefined
  } catch (error) {
    return messageOf(error)
  }
}

/** For what may be missing. */
export async function orNothing<T>(work: () => Promise<T>): Promise<T | undefined> {
  try {
    return await work()
  } catch {
    return undefined
  }
}
