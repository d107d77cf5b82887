import { actionBound, observable, observableRef } from 'mobx'
import { makeTraceId } from 'src/core/base-store'
import { bind, log } from 'src/core/decorators'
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

  @bind @log('key') toggleFilter(key: keyof ChatFilters) {
    this.setFilters(toggleFilter(this.oFilters, key))
  }
  @bind @log() toggleDialogs() {
    this.setFilters(toggleAll(this.oFilters))
  }
  @bind @log() resetDialogs() {
    this.setFilters(ALL_FILTERS)
  }
  @bind @log('period') updateStaticPeriod(period: StaticPeriod) {
    this.setPeriod({ ...NO_PERIOD, static: period })
  }
  @bind @log('key', 'value') updatePeriodDate(key: 'from' | 'to', value: string) {
    this.setPeriod({ ...this.oPeriod, static: null, [key]: value || null })
  }
  @bind @log() resetPeriod() {
    this.setPeriod(NO_PERIOD)
  }
  @actionBound resetSearch() {
    this.oSearchInputText = ''
    this.oSearchPhrase = ''
    this.oPeriod = NO_PERIOD
    this.oFilters = ALL_FILTERS
  }

  @actionBound private setFilters(value: ChatFilters) {
    this.oFilters = value
  }
  @actionBound private setPeriod(value: ChatPeriodState) {
    this.oPeriod = value
  }
  @actionBound @log('value') setSearchInputText(value: string) {
    this.oSearchInputText = value
  }
  @actionBound @log('value') setSearchPhrase(value: string) {
    this.oSearchPhrase = value
  }
}
