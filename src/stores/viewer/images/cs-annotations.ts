import { actionBound, observableRef } from 'mobx'
import { bind } from 'src/core/decorators'
import { removeAnnotation, watchAnnotations } from 'src/imaging/pixels/tools'

type Mark = { stackIndex: number; saved: boolean }

/** What somebody has drawn on the images of one viewport. */
export class CsAnnotations {
  /** By Cornerstone's id. */
  @observableRef accessor oMarks: ReadonlyMap<string, Mark> = new Map()
  private readonly stopWatching: () => void

  constructor(viewportId: string, getStackIndex: () => number, onAdd: () => void) {
    this.stopWatching = watchAnnotations(viewportId, {
      onAdd: id => {
        this.set(id, { stackIndex: getStackIndex(), saved: false })
        onAdd()
      },
      onChange: id => {
        const mark = this.oMarks.get(id)
        if (mark?.saved) this.set(id, { ...mark, saved: false })
      },
      onRemove: id => this.set(id, null),
    })
  }

  @actionBound private set(id: string, mark: Mark | null) {
    if (!mark && !this.oMarks.has(id)) return
    const others = [...this.oMarks].filter(([other]) => other !== id)
    this.oMarks = new Map(mark ? [...others, [id, mark]] : others)
  }

  @actionBound markAsSaved(stackIndex: number) {
    const save = (mark: Mark) => (mark.stackIndex === stackIndex ? { ...mark, saved: true } : mark)
    this.oMarks = new Map(Array.from(this.oMarks, ([id, mark]) => [id, save(mark)]))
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
