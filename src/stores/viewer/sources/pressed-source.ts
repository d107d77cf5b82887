import { bind } from 'src/core/base/decorators'
import type { SessionStore } from '../../session/session-store'
import { showSource } from './source-stores'
import type { ShownSource, ViewerSource } from './viewer-source'

/** Nobody notices so short a wait. */
const PATIENCE_MS = 80

/**
 * What somebody has pressed on. While the browser draws the viewer's panel, nothing else goes on: a first image that can be
 * read in a moment is read before, and stands there with the panel.
 */
export class PressedSource {
  private held: { source: ViewerSource; shown: ShownSource } | undefined

  constructor(private readonly session: SessionStore) {}

  /** Ends when the first image is there, or takes longer. */
  async read(source: ViewerSource): Promise<void> {
    this.drop()
    const shown = showSource(this.session, source)
    this.held = { source, shown }
    const reading = shown.store?.readFirst?.()
    if (reading) await Promise.race([reading, new Promise(resolve => setTimeout(resolve, PATIENCE_MS))])
  }

  /** It belongs to the caller from now on; of any other source, a new one is made. */
  @bind take(source: ViewerSource): ShownSource {
    if (this.held?.source !== source) return showSource(this.session, source)
    const { shown } = this.held
    this.held = undefined
    return shown
  }

  /** Nobody has taken it. */
  drop() {
    this.held?.shown.store?.destroy()
    this.held = undefined
  }
}
