/** A mutex for each key: work on the same one runs one after the other, work on different ones side by side. */
export class KeyedQueue {
  private readonly last = new Map<string, Promise<unknown>>()

  run<T>(key: string, work: () => Promise<T>): Promise<T> {
    const next = (this.last.get(key) ?? Promise.resolve()).then(work)
    const settled = next.catch(() => undefined)
    this.last.set(key, settled)
    void settled.then(() => this.last.get(key) === settled && this.last.delete(key))
    return next
  }

  /** With work that runs or waits. */
  get keys(): string[] {
    return [...this.last.keys()]
  }
}
