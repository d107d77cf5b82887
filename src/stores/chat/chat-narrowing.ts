/*
 * Keeps the search text, the filters and the period of a chat as observable state, with actions to
 * change them. Filters and period are observed by reference, so each change puts a new object in
 * place; altering one in place would go unnoticed.
 */
import { actionBound, observable, observableRef } from 'mobx'
import { makeTraceId } from 'src/core/base/base-store'
import { log } from 'src/core/base/decorators'
import type { ChatFilters } from 'src/storage/records'
import { ALL_FILTERS, toggleAll, toggleFilter } from './chat-filters'
import { type ChatPeriodState, NO_PERIOD, type StaticPeriod } from './chat-period'

/** What narrows the open chat: a phrase, a period and kinds of messages. */
export class ChatNarrowing {
  readonly _id = makeTraceId('ChatNarrowing')

  @observable accessor oSearchInputText = ''
  @observable accessor oSearchPhrase = ''
  @observableRef accessor oFilters: ChatFilters = ALL_FILTERS
  @observableRef accessor oPeriod: ChatPeriodState = NO_PERIOD

  @actionBound @log('key') toggleFilter(key: keyof ChatFilters) {
    this.oFilters = toggleFilter(this.oFilters, key)
  }
  @actionBound @log() toggleDialogs() {
    this.oFilters = toggleAll(this.oFilters)
  }
  @actionBound @log() resetDialogs() {
    this.oFilters = ALL_FILTERS
  }
  @actionBound @log('period') updateStaticPeriod(period: StaticPeriod) {
    // Spreading NO_PERIOD drops dates chosen by hand.
    this.oPeriod = { ...NO_PERIOD, static: period }
  }
  @actionBound @log('key', 'value') updatePeriodDate(key: 'from' | 'to', value: string) {
    // The reverse case: a date ends the static period but keeps the other date. An emptied field
    // becomes null.
    this.oPeriod = { ...this.oPeriod, static: null, [key]: value || null }
  }
  @actionBound @log() resetPeriod() {
    this.oPeriod = NO_PERIOD
  }
  /**
   * A single action, so observers react once and not to four half-reset states.
   */
  @actionBound resetSearch() {
    this.oSearchInputText = ''
    this.oSearchPhrase = ''
    this.oPeriod = NO_PERIOD
    this.oFilters = ALL_FILTERS
  }

  @actionBound @log('value') setSearchInputText(value: string) {
    this.oSearchInputText = value
  }
  @actionBound @log('value') setSearchPhrase(value: string) {
    this.oSearchPhrase = value
  }
}
