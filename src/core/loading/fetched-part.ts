import { observableRef, runInAction } from 'mobx'

type Closable = { destroy?: () => unknown }

/**
 * Lazy loading: something heavy is fetched and made for the first who uses it, and only once. As the heavy half of a
 * store:
 *
 *     readonly debug = new FetchedPart(async () => new (await import('./debug/debug-store')).DebugStore(this))
 */
export class FetchedPart<Part extends object> {
  /** Undefined until it is there. */
  @observableRef accessor oPart: Part | undefined = undefined
  private making: Promise<Part> | undefined
  private isClosed = false

  constructor(private readonly make: () => Promise<Part>) {}

  /** Rejects when it can't be fetched; the next use tries again. */
  use(): Promise<Part> {
    this.making ??= this.fetch().catch(error => {
      this.making = undefined
      throw error
    })
    return this.making
  }

  /** For those who only come when it is there. */
  get part(): Part {
    if (!this.oPart) throw new Error('This part of the program has to be fetched first')
    return this.oPart
  }

  /** It ends with its owner, also when it is still on its way. */
  close() {
    this.isClosed = true
    ;(this.oPart as Closable | undefined)?.destroy?.()
  }

  private async fetch(): Promise<Part> {
    const part = await this.make()
    if (this.isClosed) {
      ;(part as Closable).destroy?.()
      throw new Error('Whoever has asked for this part is gone')
    }
    runInAction(() => (this.oPart = part))
    return part
  }
}
