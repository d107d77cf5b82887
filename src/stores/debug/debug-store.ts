/*
 * Holds the state behind the debug views: whether they are shown, which section is open, what is
 * being collected, and snapshots of the server and the databases. The logs and snapshots are not
 * observable, so a new entry redraws nothing. Methods that replace a snapshot or empty a log
 * therefore raise `oStateId` afterwards, which is what the views can react to. Rows from the
 * databases pass through `cleanTables` before they are kept here.
 */
import { actionBound, observable, observableRef } from 'mobx'
import { appDebug, DebugSection, debugTraces } from 'src/core/base/debug'
import { bind } from 'src/core/base/decorators'
import { Environment } from 'src/core/environment/environment'
import type { RootStore } from '../root-store'
import { cleanTables, type Tables } from './clean-tables'
import { debugLogs, shiftToLimit } from './debug-logs'
import { watchObjectUrls } from './object-urls'
import { getObservableState } from './observable-state'

/** Behind the debug views. It reports nothing of itself: what it shows would grow by being looked at. */
export class DebugStore {
  static readonly getObservableState = getObservableState
  static readonly shiftToLimit = shiftToLimit

  /** Another one builds the open section anew. */
  @observable accessor oStateId = 0
  @observable accessor oShowDebugger = false
  /**
   * Begins with the hooks that are already in place, since collecting can start before this store
   * exists.
   */
  @observableRef accessor oCollectedDataTypes: ReadonlySet<DebugSection> = new Set(
    Object.keys(appDebug) as DebugSection[],
  )
  /** Null: the list of all. */
  @observable accessor oActiveDebugSection: DebugSection | null = null

  /**
   * Null until something has been fetched, and again once the traces are forgotten; the clean
   * methods leave an empty object instead.
   */
  publicDatabaseState: Tables | null = null
  privateDatabaseState: Tables | null = null
  socketServerState: object | null = null

  /**
   * These are the lists of `debugLogs` themselves, not copies: the hooks go on pushing into them,
   * so they may be emptied but not reassigned.
   */
  readonly apiRequests = debugLogs.apiRequests
  readonly socketMessages = debugLogs.socketMessages
  readonly debugMessages = debugLogs.debugMessages
  readonly SQLStatements = debugLogs.SQLStatements
  readonly mediaStreams = debugLogs.mediaStreams
  readonly objectUrls = debugLogs.objectUrls

  constructor(readonly _root: RootStore) {
    watchObjectUrls()
    // Handed over as a bare function, which works because `forgetSnapshots` is bound to this
    // store.
    debugTraces.add(this.forgetSnapshots)
  }

  @bind toggleDebugger() {
    this.setShowDebugger(!this.oShowDebugger)
  }
  @bind hideDebugger() {
    this.setShowDebugger(false)
  }
  @bind updateStateId() {
    this.setStateId(this.oStateId + 1)
  }

  @bind toggleCollectedDataType(section: DebugSection) {
    // A copy, because the reference is what is observed: changing the old set in place would
    // notify nobody.
    const collected = new Set(this.oCollectedDataTypes)
    // `delete` answers whether the section was there, so this one call both asks and removes.
    if (collected.delete(section)) debugLogs.stop(section)
    else {
      collected.add(section)
      debugLogs.start(section)
    }
    this.setCollectedDataTypes(collected)
  }

  /** Without an answer, what was there stays. */
  @bind async updateSocketServerState(): Promise<void> {
    const answer = await fetch(new URL('/ws/public/state', Environment.socketUrl))
    this.socketServerState = (await answer.json()) as object
    this.updateStateId()
  }
  @bind async updatePublicDatabaseState(): Promise<void> {
    this.publicDatabaseState = cleanTables({ Setting: await this._root.publicDb.Setting.read.all() })
    this.updateStateId()
  }
  @bind async updatePrivateDatabaseState(): Promise<void> {
    // Read once, before the wait: the check below has to ask the session whose data was fetched,
    // not one that became active in the meantime.
    const session = this._root.sessionsStore.cActiveSession
    const tables = session ? cleanTables(await session.db.getFullDatabaseData()) : {}
    if (session?.destroyed) return // nothing for whoever signs in next
    this.privateDatabaseState = tables
    this.updateStateId()
  }

  @bind private forgetSnapshots() {
    this.publicDatabaseState = this.privateDatabaseState = this.socketServerState = null
    this.updateStateId()
  }

  @bind cleanSocketServerState() {
    this.socketServerState = {}
    this.updateStateId()
  }
  @bind cleanPublicDatabaseState() {
    this.publicDatabaseState = {}
    this.updateStateId()
  }
  @bind cleanPrivateDatabaseState() {
    this.privateDatabaseState = {}
    this.updateStateId()
  }
  /**
   * Setting the length keeps the array that `debugLogs` writes to. The log isn't observed, so the
   * new state id has to announce the change.
   */
  private empty(log: unknown[]) {
    log.length = 0
    this.updateStateId()
  }
  cleanApiRequests = () => this.empty(this.apiRequests)
  cleanSocketMessages = () => this.empty(this.socketMessages)
  cleanDebugMessages = () => this.empty(this.debugMessages)
  cleanSQLStatements = () => this.empty(this.SQLStatements)
  cleanMediaStreams = () => this.empty(this.mediaStreams)
  @bind cleanObjectUrls() {
    this.objectUrls.clear()
    this.updateStateId()
  }

  /** Nothing outside the desktop app. */
  @bind async getMetrics() {
    return this._root.desktopApi?.getMetrics()
  }

  /**
   * The async methods also come through these setters: after an `await` they are no longer inside
   * an action, and MobX wants observed state to be changed in one.
   */
  @actionBound setStateId(value: number) {
    this.oStateId = value
  }
  @actionBound setShowDebugger(value: boolean) {
    this.oShowDebugger = value
  }
  @actionBound setCollectedDataTypes(value: ReadonlySet<DebugSection>) {
    this.oCollectedDataTypes = value
  }
  @actionBound setActiveDebugSection(value: DebugSection | null) {
    this.oActiveDebugSection = value
  }
}
