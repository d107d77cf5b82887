import { actionBound, computed, observableRef, reaction } from 'mobx'
import { bind } from '../base/decorators'
import { PanelId } from '../base/panel-id'

/** One error, warning or notice. `message` is a translation key or a plain text, shown with `options`. */
export type ErrorEntry = {
  message: string
  id?: string
  options?: Record<string, unknown>
  /** A machine-readable word of the server, such as "locked"; never shown. */
  details?: string | null
  flash?: boolean
  panel?: PanelId
  info?: boolean
  warning?: boolean
  /** Milliseconds after which a notice or warning leaves by itself, counted from when it became first. */
  timeout?: number
}

export enum ErrorQueue {
  Modal = 'Modal',
  Flash = 'Flash',
}

export enum NotificationType {
  Error = 0,
  Warning = 1,
  Info = 2,
}

type Queues = Map<ErrorQueue | PanelId, ErrorEntry[]>

export const filterQueue = (id: string, queue?: ErrorEntry[]) => queue?.filter(entry => entry.id !== id)

/** What a store has to tell whoever uses it: one queue for the window, one for its flash bar, one for each panel. */
export class ErrorQueues {
  errorTimeout: ReturnType<typeof setTimeout> | null = null
  @observableRef accessor errors: Queues = new Map()
  private readonly endTimeouts = reaction(() => this.firstError, this.scheduleErrorRemoval)

  @computed get firstError(): ErrorEntry | null {
    return this.errors.get(ErrorQueue.Modal)?.[0] ?? this.errors.get(ErrorQueue.Flash)?.[0] ?? null
  }

  @computed get firstErrorNotificationType(): NotificationType | undefined {
    const error = this.firstError
    if (!error) return undefined
    if (error.info) return NotificationType.Info
    return error.warning ? NotificationType.Warning : NotificationType.Error
  }

  @computed get firstPanelErrors(): Map<PanelId, ErrorEntry> {
    const first = new Map<PanelId, ErrorEntry>()
    for (const panel of Object.values(PanelId)) {
      const entry = this.errors.get(panel)?.[0]
      if (entry) first.set(panel, entry)
    }
    return first
  }

  @actionBound setErrors(queues: Queues) {
    this.errors = queues
  }

  @bind addError(entry: ErrorEntry) {
    const key = entry.flash ? ErrorQueue.Flash : (entry.panel ?? ErrorQueue.Modal)
    this.setErrors(new Map(this.errors).set(key, [...(this.errors.get(key) ?? []), entry]))
  }

  @bind addErrors(entries: ErrorEntry[]) {
    for (const entry of entries) this.addError(entry)
  }

  @bind shiftError() {
    if (this.firstError) this.shiftQueue(this.firstError.flash ? ErrorQueue.Flash : ErrorQueue.Modal)
  }

  @bind shiftPanelModalError(panel: PanelId) {
    if (this.errors.has(panel)) this.shiftQueue(panel)
  }

  @bind removeErrorById(id: string) {
    const queues = new Map(this.errors)
    for (const key of Object.values(ErrorQueue)) {
      const queue = filterQueue(id, queues.get(key))
      if (queue) queues.set(key, queue)
    }
    this.setErrors(queues)
  }

  /** The entries stay; none leaves by itself any more. */
  stop() {
    this.endTimeouts()
    this.clearErrorTimeout()
  }

  private shiftQueue(key: ErrorQueue | PanelId) {
    this.setErrors(new Map(this.errors).set(key, (this.errors.get(key) ?? []).slice(1)))
  }

  private clearErrorTimeout() {
    if (this.errorTimeout !== null) clearTimeout(this.errorTimeout)
    this.errorTimeout = null
  }

  @bind private scheduleErrorRemoval(first: ErrorEntry | null) {
    this.clearErrorTimeout()
    if (!first?.timeout || first.timeout < 0 || !(first.info || first.warning)) return
    this.errorTimeout = setTimeout(() => {
      this.errorTimeout = null // before shifting: the next timed entry starts its own timer at once
      this.shiftError()
    }, first.timeout)
  }
}
