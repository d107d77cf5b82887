import { actionBound, observableRef } from 'mobx'
import { bind } from 'src/core/base/decorators'
import { removeAnnotation, watchAnnotations } from 'src/imaging/pixels/tools'

/**
 * Replaced at each change. `stackIndex` is the place of the image that it lies on; `saved`: nobody needs to be asked about it,
 * for it is in a picture that was kept, or its author wants none of it.
 */
export type Mark = { stackIndex: number; saved: boolean }
export type Marks = ReadonlyMap<string, Mark>

/** What somebody has drawn on the images of one viewport. */
export class CsAnnotations {
  /** By Cornerstone's id. */
  @observableRef accessor oMarks: Marks = new Map()
  private readonly stopWatching: () => void

  constructor(viewportId: string, findPlace: (imageId?: string) => number, onAdd: (stackIndex: number) => void) {
    this.stopWatching = watchAnnotations(viewportId, {
      onAdd: (id, imageId) => {
        const stackIndex = findPlace(imageId)
        this.set(id, { stackIndex, saved: false })
        onAdd(stackIndex)
      },
      onChange: id => {
        const mark = this.oMarks.get(id)
        if (mark) this.set(id, { ...mark, saved: false })
      },
      onRemove: id => this.set(id, null),
    })
  }

  @actionBound private set(id: string, mark: Mark | null) {
    if (!mark && !this.oMarks.has(id)) return
    const others = [...this.oMarks].filter(([other]) => other !== id)
    this.oMarks = new Map(mark ? [...others, [id, mark]] : others)
  }

  /** As they were then: what has changed since is another one. */
  @actionBound markAsSaved(marks: Marks) {
    const save = ([id, mark]: [string, Mark]) => [id, marks.get(id) === mark ? { ...mark, saved: true } : mark] as const
    this.oMarks = new Map(Array.from(this.oMarks, save))
  }

  /** The images have other places now. */
  @actionBound follow(findPlace: (index: number) => number) {
    const move = ({ stackIndex, saved }: Mark) => ({ stackIndex: findPlace(stackIndex), saved })
    this.oMarks = new Map(Array.from(this.oMarks, ([id, mark]) => [id, move(mark)]))
  }

  @bind removeAll() {
    for (const id of this.oMarks.keys()) removeAnnotation(id)
  }

  @bind destroy() {
    this.removeAll()
    this.stopWatching()
  }
}
