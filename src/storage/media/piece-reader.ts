import { fetchRange } from './addresses'
import { findBlob } from './blob-addresses'
import { MediaWorker } from './media-worker'

const worker = new MediaWorker()

/** Reads a file from front to back, without holding up the interface. */
export class PieceReader {
  private readonly id = crypto.randomUUID()
  /** Known for files of the browser, which is asked for them directly. */
  private readonly blob: Blob | undefined
  private isOpen = false
  /** Used in turn: new memory costs more than the reading. */
  private readonly memory: ArrayBuffer[] = []

  constructor(
    private readonly url: string,
    private readonly pieceSize: number,
  ) {
    this.blob = findBlob(url)
  }

  /** The piece that begins here, null when there is none. It holds until the next but one is asked for. */
  async read(offset: number): Promise<Uint8Array<ArrayBuffer> | null> {
    if (!this.blob) {
      const range = await fetchRange(this.url, offset, this.pieceSize)
      return range && new Uint8Array(await range.arrayBuffer())
    }
    const free = this.memory.length > 1 ? this.memory.shift()! : new ArrayBuffer(this.pieceSize)
    const blob = this.isOpen ? undefined : this.blob
    this.isOpen = true
    const [memory, length] = await worker.run('readBlob', { id: this.id, blob, offset, memory: free }, [free])
    this.memory.push(memory)
    return length ? new Uint8Array(memory, 0, length) : null
  }

  close() {
    if (this.isOpen) worker.run('closeBlob', { id: this.id }).catch(() => undefined)
  }
}
