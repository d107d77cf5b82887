type Hearer = (event: MessageEvent) => void

/** Tells the other tabs through the storage that they share: they hear of each change there. */
class SharedStorageChannel {
  onmessage: Hearer | null = null
  private readonly key: string

  constructor(readonly name: string) {
    this.key = `BroadcastChannel-${name}`
    addEventListener('storage', this.hear)
  }

  private readonly hear = ({ key, newValue }: StorageEvent) => {
    if (key === this.key && newValue) this.onmessage?.(new MessageEvent('message', { data: JSON.parse(newValue) }))
  }

  postMessage(data: unknown) {
    localStorage.setItem(this.key, JSON.stringify(data))
    localStorage.removeItem(this.key) // the same may be said again
  }

  close() {
    removeEventListener('storage', this.hear)
  }
}

globalThis.BroadcastChannel ??= SharedStorageChannel as unknown as typeof BroadcastChannel
