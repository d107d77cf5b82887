import { actionBound, observable } from 'mobx'

/** Files on their way from other devices, for those who have one of them open. Thumbnails are among the items. */
export class ReceivingFiles {
  /** How many segments have come, by content hash. */
  readonly oSegments = observable.map<string, number>()
  private readonly receivers = new Map<ReadonlySet<string>, readonly string[]>()
  private readonly listeners = new Set<(hash: string) => void>()

  /** The set shrinks as the items arrive. */
  @actionBound handleFilesReceivingStarted(hashes: ReadonlySet<string>) {
    this.receivers.set(hashes, [...hashes])
    for (const hash of hashes) if (!this.oSegments.has(hash)) this.oSegments.set(hash, 0)
  }

  @actionBound handleFileSegmentReceived(hash: string, segment: number) {
    if (this.oSegments.has(hash)) this.oSegments.set(hash, segment + 1)
  }

  @actionBound handleFileReceived(hash: string) {
    for (const listener of this.listeners) listener(hash)
  }

  /** Somebody else may still bring the same content. */
  @actionBound handleFilesReceivingStopped(hashes: ReadonlySet<string>) {
    const stopped = this.receivers.get(hashes) ?? []
    this.receivers.delete(hashes)
    const others = new Set([...this.receivers.values()].flat())
    for (const hash of stopped) if (!others.has(hash)) this.oSegments.delete(hash)
  }

  /** Calls back with the hash of each file that has arrived. */
  listen(listener: (hash: string) => void) {
    this.listeners.add(listener)
    return () => void this.listeners.delete(listener)
  }
}
