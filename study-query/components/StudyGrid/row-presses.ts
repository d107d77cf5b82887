import type { MouseEvent, PointerEvent } from 'react'
import type { QidoStore } from '../../stores/qido-store'
import { type Choice, chooseAll, dragRows, pressRow } from './row-selection'

/** Whether the device has a touch screen: there a tap on a row adds it, and nothing is dragged. */
const IS_COARSE_POINTER = matchMedia('(any-pointer: coarse)').matches

/** Turns what somebody does to the rows into a selection. */
export class RowPresses {
  /** The studies as they are shown: sorted and filtered. */
  shown: readonly string[] = []
  private anchor: string | null = null
  private dragged: { from: string; hasMoved: boolean } | null = null

  constructor(
    private readonly store: Pick<QidoStore, 'oSelectedStudyInstanceUids' | 'applySelection'>,
    private readonly isCoarse = IS_COARSE_POINTER,
  ) {}

  press(uid: string, { shiftKey, ctrlKey, metaKey }: Pick<MouseEvent, 'shiftKey' | 'ctrlKey' | 'metaKey'>) {
    // Somebody has marked a number to copy it.
    if (!getSelection()?.isCollapsed && !shiftKey) return
    if (shiftKey) getSelection()?.removeAllRanges()
    const isToggle = this.isCoarse || ctrlKey || metaKey
    this.apply(pressRow(this.choice, this.shown, { uid, isToggle, isRange: shiftKey && !this.isCoarse }))
  }

  tick(uid: string, isRange = false) {
    this.apply(pressRow(this.choice, this.shown, { uid, isToggle: true, isRange }))
  }

  tickAll(isChosen: boolean) {
    this.apply(chooseAll(this.shown, isChosen))
  }

  startDrag(uid: string, { button, pointerType }: Pick<PointerEvent, 'button' | 'pointerType'>) {
    if (this.isCoarse || button !== 0 || pointerType !== 'mouse') return
    this.dragged = { from: uid, hasMoved: false }
    window.addEventListener('pointerup', () => (this.dragged = null), { once: true })
  }

  /** Inside one row the same movement marks text. */
  dragTo(uid: string) {
    if (!this.dragged || (this.dragged.from === uid && !this.dragged.hasMoved)) return
    this.dragged.hasMoved = true
    getSelection()?.removeAllRanges()
    this.apply(dragRows(this.shown, this.dragged.from, uid))
  }

  private get choice(): Choice {
    return { selection: this.store.oSelectedStudyInstanceUids, anchor: this.anchor }
  }

  private apply({ selection, anchor }: Choice) {
    this.anchor = anchor
    this.store.applySelection(selection)
  }
}
