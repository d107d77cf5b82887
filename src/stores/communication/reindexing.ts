import { actionBound, observable } from 'mobx'
import { makeTraceId } from 'src/core/base/base-store'
import { bind, log } from 'src/core/base/decorators'
import type { SessionStore } from '../session/session-store'

/** Makes the search index of all messages anew. */
export class Reindexing {
  readonly _id = makeTraceId('Reindexing')

  /** 1 asks whether to index anew, 2 works, 3 tells that it is done. */
  @observable accessor oReindexingStep: 1 | 2 | 3 | null = null

  constructor(private readonly session: Pick<SessionStore, '_root' | 'db' | 'userSettingsStore'>) {}

  @bind @log() requestReindexing() {
    this.setReindexingStep(1)
  }
  @bind @log() cancelReindexing() {
    this.setReindexingStep(null)
  }

  @bind @log() async reindexMessages(): Promise<void> {
    const { _root: root, userSettingsStore, db } = this.session
    const { setIndexedText } = userSettingsStore
    if (!(await db.Message.read.hasAnyRow())) return setIndexedText(true)
    if (root.sessionsCallsStore?.cCalls.length) return // without a connection their calls would end: the next start makes it
    this.setReindexingStep(2)
    setIndexedText(false) // whatever breaks off now, the next start makes it
    const { socketApi } = root
    socketApi.incrementRequestOffline() // nothing must arrive meanwhile
    try {
      await db.Message.reindex.fts()
    } catch (error) {
      this.setReindexingStep(null)
      throw error
    } finally {
      socketApi.decrementRequestOffline()
    }
    this.setReindexingStep(3)
    setIndexedText(true)
  }

  @actionBound @log('value') setReindexingStep(value: 1 | 2 | 3 | null) {
    this.oReindexingStep = value
  }
}
