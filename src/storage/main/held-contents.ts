export type Content = { hash: string; dir: string }

/**
 * Contents of messages that are on their way into the database: no row refers to them yet, and still nobody may delete
 * them. Whatever was to be deleted meanwhile is looked at again afterwards.
 */
export class HeldContents {
  private readonly counts = new Map<string, number>()
  private readonly deletions = new Map<string, Promise<unknown>>()
  private postponed: Content[] = []

  constructor(private readonly deleteUnused: (contents: readonly Content[]) => Promise<void>) {}

  /** Once it is through nothing happens to these contents, until the result is called. */
  async hold(hashes: Iterable<string>): Promise<() => void> {
    const held = new Set(hashes)
    for (const hash of held) this.counts.set(hash, (this.counts.get(hash) ?? 0) + 1)
    await Promise.all([...held].flatMap(hash => this.deletions.get(hash) ?? []))
    return () => {
      for (const hash of held) this.release(hash)
      held.clear()
    }
  }

  private release(hash: string) {
    const count = this.counts.get(hash)! - 1
    if (count) return void this.counts.set(hash, count)
    this.counts.delete(hash)
    const contents = this.postponed.filter(content => content.hash === hash)
    this.postponed = this.postponed.filter(content => content.hash !== hash)
    this.deleteUnused(contents).catch(error => console.error('Unused files remain', error))
  }

  /** Without those that are held now. */
  leaveOut(contents: readonly Content[]): Content[] {
    this.postponed.push(...contents.filter(({ hash }) => this.counts.has(hash)))
    return contents.filter(({ hash }) => !this.counts.has(hash))
  }

  /** Whoever wants to hold one of them waits for the end. */
  async whileDeleting(hashes: readonly string[], work: () => Promise<unknown>): Promise<void> {
    const deletion = work()
    const settled = deletion.catch(() => undefined)
    for (const hash of hashes) this.deletions.set(hash, settled)
    try {
      await deletion
    } finally {
      for (const hash of hashes) if (this.deletions.get(hash) === settled) this.deletions.delete(hash)
    }
  }
}
