import { actionBound, observable, observableRef } from 'mobx'
import { BaseStore } from 'src/core/base/base-store'
import { bind, log } from 'src/core/base/decorators'
import type { TileName } from 'src/core/viewer/viewer-sources'
import { findFarthestImage, findNextImage, findReach } from 'src/imaging/pixels/loading-order'
import { RefusedError } from 'src/imaging/files/remote-image'
import { freeImages, hasRoom, isLoaded, LOADING_AHEAD, loadImage } from 'src/imaging/pixels/toolkit'
import { CsRendererViewportStore } from './cs-renderer-viewport-store'

/** A file may claim to hold images without end: where so many are missing, only those that somebody wants to see are tried. */
const MANY_FAILED = 500

/** The images of one source, in memory once for all tiles that show them. */
export class CsRenderer extends BaseStore {
  @observableRef accessor oViewports: ReadonlyMap<TileName, CsRendererViewportStore> = new Map()
  /** What can't be read, by its place. */
  @observableRef accessor oFailed: ReadonlySet<number> = new Set()
  /** How many are in memory. */
  @observable accessor oLoadedCount = 0
  /** Since somebody last went to another image: one that was driven out again isn't loaded again and again. */
  private tried = new Set<number>()
  private ahead = 0
  /** What somebody waits for has the whole device to itself. An archive may never hand it out. */
  private readonly awaited = new Set<string>()
  private isResting = false
  /** Somebody sees an image, or reads that it is damaged: until then, nothing else takes time from it. */
  hasBegun = false

  /** An archive hands out no more images. */
  private isRefused = false
  /** The viewport whose film another one shows. */
  findFilm = (viewport: CsRendererViewportStore) => viewport

  /** By which Cornerstone knows them, in their order. */
  @observableRef accessor imageIds: readonly string[]

  /** `onNothing`: there is no image in it that can be read. */
  constructor(
    imageIds: readonly string[],
    private readonly onNothing: () => void,
  ) {
    super('CsRenderer')
    this.imageIds = imageIds
  }

  /** The same images in another order, or with others between them. Who looks at one goes on looking at it. */
  @actionBound arrange(imageIds: readonly string[]) {
    const before = this.imageIds
    if (imageIds.length === before.length && imageIds.every((id, i) => id === before[i])) return
    this.imageIds = imageIds
    this.oFailed = new Set()
    for (const viewport of this.oViewports.values()) viewport.follow(index => imageIds.indexOf(before[index]))
  }

  @actionBound @log('tile') addViewport(tile: TileName) {
    if (this.oViewports.has(tile)) return
    this.oViewports = new Map([...this.oViewports, [tile, new CsRendererViewportStore(this)]])
    void this.load(0) // the tile is drawn meanwhile
  }
  @actionBound @log('tile') removeViewport(tile: TileName) {
    this.oViewports.get(tile)?.destroy()
    this.oViewports = new Map([...this.oViewports].filter(([name]) => name !== tile))
  }

  /** Ahead of everything else; false when it can't be read. */
  async load(index: number): Promise<boolean> {
    this.isResting = false
    this.isRefused = false
    this.tried = new Set([index])
    const id = this.imageIds[index]
    this.awaited.add(id)
    const isThere = await this.read(index, true)
    this.awaited.delete(id)
    // The image comes first: to cut others out of their archive may hold up the page.
    if (isThere) setTimeout(() => this.loadAhead())
    else this.goOn()
    return isThere
  }

  /** With the other images, now that the first one is drawn. */
  @bind goOn() {
    if (this.destroyed) return
    this.hasBegun = true
    this.loadAhead()
  }

  /** Somebody looks at them again. */
  @bind resume() {
    for (const { oStackIndex, updateStackIndex } of this.oViewports.values()) void updateStackIndex(oStackIndex)
  }

  /** Nobody looks at them for now: they leave the memory. */
  @bind rest() {
    this.isResting = true
    freeImages(this.imageIds)
    this.countLoaded()
  }

  /** From the first to the last of those around a place that are there without a gap. */
  getLoadedRange(place: number): [first: number, last: number] {
    if (!this.oLoadedCount) return [place, place]
    const isThere = (index: number) => index >= 0 && index < this.imageIds.length && isLoaded(this.imageIds[index])
    let [first, last] = [place, place]
    while (isThere(first - 1)) first--
    while (isThere(last + 1)) last++
    return [first, last]
  }

  @actionBound private countLoaded() {
    this.oLoadedCount = this.imageIds.filter(isLoaded).length
  }

  private async read(index: number, isUrgent = false): Promise<boolean> {
    const id = this.imageIds[index]
    try {
      if (!this.isThere(index)) this.makeRoom()
      await loadImage(id, isUrgent)
      if (this.isResting || this.destroyed) freeImages([id])
      this.countLoaded()
      this.setFailed(id, false) // what couldn't be read for a moment is tried again when somebody comes back to it
      return true
    } catch (error) {
      if (this.destroyed) return false
      if (error instanceof RefusedError) this.giveUp()
      console.warn(`Image ${index + 1} of a series can’t be read:`, error)
      this.setFailed(id, true)
      return false
    }
  }

  @actionBound setFailed(id: string, isFailed: boolean) {
    const index = this.imageIds.indexOf(id) // it may have another place by now
    if (this.oFailed.has(index) === isFailed) return
    const others = [...this.oFailed].filter(other => other !== index)
    this.oFailed = new Set(isFailed ? [...others, index] : others)
    if (this.oFailed.size === this.imageIds.length) this.tellNothing()
  }

  private giveUp() {
    this.isRefused = true
    if (!this.oLoadedCount) this.tellNothing()
  }

  /** Where somebody has drawn something, the tile goes on showing it. */
  private tellNothing() {
    if (![...this.oViewports.values()].some(({ oAnnotations }) => oAnnotations.size)) this.onNothing()
  }

  private getWatched() {
    return Array.from(this.oViewports.values(), ({ oStackIndex }) => oStackIndex)
  }
  private isAnybodyWaiting() {
    return this.getWatched().some(index => this.awaited.has(this.imageIds[index]))
  }
  private hasRoom() {
    return hasRoom([...this.oViewports.values()].some(({ _toolStore }) => _toolStore.oCinePlayOptions))
  }

  private readonly isThere = (index: number) => isLoaded(this.imageIds[index])

  /** What lies far from where somebody looks goes first: Cornerstone would let go of what was seen longest ago. */
  private makeRoom() {
    while (this.oViewports.size && !this.hasRoom()) {
      const index = findFarthestImage(this.imageIds.length, this.getWatched(), this.isThere)
      if (index === null) return
      freeImages([this.imageIds[index]])
    }
  }

  private loadAhead() {
    if (!this.hasBegun || this.oFailed.size > MANY_FAILED) return
    const mayLoad = () => !this.isAnybodyWaiting() && !this.destroyed && !this.isResting && !this.isRefused
    while (this.ahead < LOADING_AHEAD && mayLoad()) {
      const [count, watched] = [this.imageIds.length, this.getWatched()]
      const isDone = (index: number) => this.tried.has(index) || this.oFailed.has(index) || this.isThere(index)
      const reach = this.hasRoom() ? count : findReach(count, watched, this.isThere)
      const index = findNextImage(count, watched, isDone, reach)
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
    freeImages(this.imageIds)
  }
}
