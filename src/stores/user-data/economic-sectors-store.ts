/*
 * Loads the flat list of industries and derives from it the options of three dependent choices.
 * The options are computed from the list and the two chosen ids, so fetching and choosing may come
 * in either order. Until a level has a choice, the level below it offers nothing.
 */
import { actionBound, computed, observable, observableRef } from 'mobx'
import { describeFailure } from 'src/api/rest-core'
import { RestApi } from 'src/api/rest-api'
import { BaseStore } from 'src/core/base/base-store'
import { bind, log } from 'src/core/base/decorators'
import { translateText } from 'src/core/language/i18n'
import type { EconomySector } from 'src/core/records/remote-records'
import type { RootStore } from '../root-store'

type SectorOption = { label: string; value: string }

/** The industries that a company can name: three levels, each below a choice on the one before. */
export class EconomicSectorsStore extends BaseStore {
  @observableRef accessor list: readonly EconomySector[] = []
  @observable accessor fetching = false
  @observable accessor idLevel1: string | null = null
  @observable accessor idLevel2: string | null = null

  constructor(readonly _root: RootStore) {
    super('EconomicSectors')
  }

  @computed get optionsLevel1(): readonly SectorOption[] {
    return this.getOptions(1, null)
  }
  @computed get optionsLevel2(): readonly SectorOption[] {
    return this.idLevel1 ? this.getOptions(2, this.idLevel1) : []
  }
  @computed get optionsLevel3(): readonly SectorOption[] {
    return this.idLevel2 ? this.getOptions(3, this.idLevel2) : []
  }

  private getOptions(level: number, parent: string | null): SectorOption[] {
    const language = this._root.settingsStore.cInterfaceLanguage
    // Chosen ids are texts while the records hold numbers: a parent of '12' is compared as 12. At
    // the top level the parent is null, which also matches a sector whose parent is undefined.
    return this.list
      .filter(sector => sector.level === level && (sector.parent_sector_id ?? null) === (parent && Number(parent)))
      .map(({ id, key }) => ({ label: translateText(`economy_sectors.${key}`), value: String(id) }))
      .sort((a, b) => a.label.localeCompare(b.label, language))
  }

  /** True when the server has answered, be it that there are none. */
  @bind @log() async fetchEconomicSectors(): Promise<boolean> {
    // A second call during a request gets false at once and sends nothing, so false doesn't always
    // mean a failure.
    if (this.fetching) return false
    this.setErrors(new Map())
    this.setFetching(true)
    const result = await RestApi.getEconomicSectors(this._root.settingsStore.cPublicRestData)
    // After a failure the list keeps what it held before, and the reasons go to the store's
    // errors.
    if (result.success) this.setList(result.data)
    else this.addErrors(describeFailure(result))
    this.setFetching(false)
    return result.success
  }

  @actionBound @log('level', 'id') setIdForLevel(level: number, id: string | null) {
    // A choice on the third level isn't kept here, as no options depend on it.
    if (level === 1) this.idLevel1 = id
    if (level === 2) this.idLevel2 = id
  }
  @actionBound @log() setList(value: readonly EconomySector[]) {
    this.list = value
  }
  @actionBound @log('value') setFetching(value: boolean) {
    this.fetching = value
  }
}
