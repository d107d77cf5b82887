import { actionBound, observableRef } from 'mobx'
import { BaseStore } from 'src/core/base-store'
import { bind, log } from 'src/core/decorators'
import type { TileName } from 'src/core/viewer/viewer-sources'
import { findNextImage } from 'src/imaging/loading-order'
import type { SeriesFile } from 'src/imaging/series-files'
import { addFile, getFrameId, hasRoom, isLoaded, LOADING_AHEAD, loadImage, removeImages } from 'src/imaging/toolkit'
import { CsRendererViewportStore } from './cs-renderer-viewport-store'

/** The images of one series, in memory once for all tiles that show it. */
export class CsDicomRendererStore extends BaseStore {
  readonly imageIds: readonly string[]
  @observableRef accessor oViewports: ReadonlyMap<TileName, CsRendererViewportStore> = new Map()
  /** What can't be read, by its place. */
  @observableRef accessor oFailed: ReadonlySet<number> = new Set()
  /** Since somebody last went to another image: one that was driven out again isn't loaded again and again. */
  private tried = new Set<number>()
  private ahead = 0

  /** `onNothing`: there is no image in it that can be read. */
  constructor(
    files: readonly SeriesFile[],
    private readonly onNothing: () => void,
  ) {
    super('CsRenderer')
    this.imageIds = files.flatMap(({ content, frames }) => {
      const id = addFile(content)
      return Array.from({ length: frames }, (_, i) => getFrameId(id, i + 1))
    })
  }

  @actionBound @log('tile') addViewport(tile: TileName) {
    if (!this.oViewports.has(tile)) {
      this.oViewports = new Map([...this.oViewports, [tile, new CsRendererViewportStore(this)]])
    }
  }
  @actionBound @log('tile') removeViewport(tile: TileName) {
    this.oViewports.get(tile)?.destroy()
    this.oViewports = new Map([...this.oViewports].filter(([name]) => name !== tile))
  }

  /** Ahead of everything else; false when it can't be read. */
  async load(index: number): Promise<boolean> {
    this.tried = new Set([index])
    const loading = this.read(index, true)
    this.loadAhead()
    return loading
  }

  private async read(index: number, isUrgent = false): Promise<boolean> {
    try {
      await loadImage(this.imageIds[index], isUrgent)
      this.setFailed(index, false) // what couldn't be read for a moment is tried again when somebody comes back to it
      return true
    } catch (error) {
      if (this.destroyed) return false
      console.warn(`Image ${index + 1} of a series can’t be read:`, error)
      this.setFailed(index, true)
      return false
    }
  }

  @actionBound private setFailed(index: number, isFailed: boolean) {
    if (this.oFailed.has(index) === isFailed) return
    const others = [...this.oFailed].filter(other => other !== index)
    this.oFailed = new Set(isFailed ? [...others, index] : others)
    if (this.oFailed.size === this.imageIds.length) this.onNothing()
  }

  private loadAhead() {
    while (this.ahead < LOADING_AHEAD && !this.destroyed) {
      const watched = Array.from(this.oViewports.values(), ({ oStackIndex }) => oStackIndex)
      const isDone = (index: number) =>
        this.tried.has(index) || this.oFailed.has(index) || isLoaded(this.imageIds[index])
      const index = findNextImage(this.imageIds.length, watched, isDone, hasRoom())
      if (index === null) return
      this.tried.add(index)
      this.ahead++
      void this.read(index).then(() => {
        this.ahead--
        this.loadAhead()
      })
    }
  }

  @bind override destroy() {
    super.destroy()
    for (const viewport of this.oViewports.values()) viewport.destroy()
    removeImages(this.imageIds)
  }
}
