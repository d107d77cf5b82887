/** Base of the page's stores: releases what they react to. */
export abstract class QidoBaseStore {
  private disposers: (() => void)[] = []

  setupReactions(...disposers: (() => void)[]) {
    this.disposers = disposers
  }

  destroy() {
    for (const dispose of this.disposers) dispose()
    this.disposers = []
  }
}
