import { actionBound, computed, observable, observableRef, reaction, runInAction, when } from 'mobx'
import { getBasicAuth } from 'src/core/addresses/basic-auth'
import { bind } from 'src/core/base/decorators'
import { labelled } from 'src/core/language/i18n'
import { getFallbackAuthorization } from 'src/core/study-search/demo-archive'
import { dismissNotices, notifyError, notifyInfo } from '../notices'
import { type ArchiveAnswer, ArchiveError, requestArchive } from '../search/archive-request'
import { describeFault } from '../search/describe-fault'
import { buildQuery } from '../search/build-query'
import { getString } from '../search/dicom-json-reader'
import {
  COLUMN_FIELDS,
  extractSuffixes,
  mapToQidoEntity,
  type PersonField,
  type QidoEntity,
  type Suffixes,
} from '../search/qido-entity'
import { QIDO_PAGE_SIZE, type QidoQueryBuilder } from '../search/qido-query-builder'
import type { StudySearchValues } from '../search/study-search-values'
import { getDecodingTest, needsDecoding, searchUndecoded } from '../search/undecoded-search'
import { t } from '../texts'
import type { PacsServer } from './pacs-store'
import { QidoBaseStore } from './qido-base-store'
import type { QidoRootStore } from './qido-root-store'
import { StudyLoaderStore } from './study-loader-store'

export type Selection = Readonly<Record<string, boolean>>
/** What the last search has come to, where it has brought nothing. `server`: with the one kind of images that was asked for. */
export type Outcome = { server: string; error: ArchiveError | null }

const MULTIPLE_PATIENT_WARNING_MS = 3000
const UID = '0020000D'

const join = (...parts: string[]) => parts.filter(Boolean).join(' · ')

/**
 * Two patients may share a name, and those of two hospitals, or of an emergency room, a number. Of those whom nobody knows,
 * both are the same. Not every device sends the day of birth: it tells apart only those of whom it is known.
 */
function listPatients(studies: readonly QidoEntity[]): string[] {
  const patients = studies.map(({ patientId, patientLastFirstName, dateOfBirth, dateOfBirthTimestamp }) => ({
    name: join(patientLastFirstName, patientId),
    born: dateOfBirthTimestamp === undefined ? '' : dateOfBirth,
  }))
  const dated = new Set(patients.filter(({ born }) => born).map(({ name }) => name))
  const listed = patients.filter(({ name, born }) => born || !dated.has(name))
  return [...new Set(listed.map(({ name, born }) => join(name, born)).filter(Boolean))]
}

/** The search on the archive in use: its rows, page by page, and what is chosen among them. */
export class QidoStore extends QidoBaseStore {
  @observable accessor oBusy = false
  @observableRef accessor oEntities: readonly QidoEntity[] = []
  /** As far as it is known: see `oIsTotalKnown`. */
  @observable accessor oTotalCount = 0
  /** Many archives never say how many there are: after a full page there may be another one. */
  @observable accessor oIsTotalKnown = true
  @observable accessor oCurrentPage = 1
  @observableRef accessor oSelectedStudyInstanceUids: Selection = {}
  @observableRef accessor oSelectionOrderedUids: readonly string[] = []
  @observable accessor oMultiplePatientWarningId: string | null = null
  /** Whose images the warning is about. */
  @observableRef accessor oOpeningPatients: readonly string[] = []
  /** Rises with every search, page and clearing: answers to earlier ones come too late. */
  @observable accessor oActionId = 0
  @observableRef accessor oOutcome: Outcome | null = null
  /** By study, then by the field that names somebody: that person's account number. */
  readonly studyInstanceUidToSuffix: Record<string, Suffixes> = {}

  private builder: QidoQueryBuilder | null = null
  /** Each study that was shown since the search began: a selection may span pages. */
  private readonly shownStudies = new Map<string, QidoEntity>()
  private openings = 0
  /** The addresses of archives that refuse to be asked for single tags. */
  private readonly plainArchives = new Set<string>()
  /** By address, as far as it is known: whether an archive decodes what it is asked. */
  private readonly decoding = new Map<string, boolean>()

  constructor(readonly rootStore: QidoRootStore) {
    super()
    this.setupReactions(
      reaction(
        () => this.oMultiplePatientWarningId,
        id => {
          if (!id) return
          const clear = () => this.oMultiplePatientWarningId === id && this.setMultiplePatientWarningId(null)
          setTimeout(clear, MULTIPLE_PATIENT_WARNING_MS)
        },
      ),
      // Results and selection belong to the archive that they came from, under the login that it had.
      reaction(
        () => {
          const server = rootStore.pacsStore.cSelectedPacs
          return server && [server.id, server.url, server.username, server.password].join('\n')
        },
        () => this.clearResults(),
      ),
    )
  }

  @computed get cHasNextPage(): boolean {
    return !this.oIsTotalKnown || this.oCurrentPage * QIDO_PAGE_SIZE < this.oTotalCount
  }

  @computed get cSelectedStudies(): readonly QidoEntity[] {
    return this.oSelectionOrderedUids.flatMap(uid => this.shownStudies.get(uid) ?? [])
  }

  @actionBound setMultiplePatientWarningId(id: string | null) {
    this.oMultiplePatientWarningId = id
  }

  /** Keeps the order in which studies were chosen. */
  @actionBound applySelection(selection: Selection) {
    const added = Object.keys(selection).filter(uid => selection[uid] && !this.oSelectionOrderedUids.includes(uid))
    this.oSelectionOrderedUids = [...this.oSelectionOrderedUids.filter(uid => selection[uid]), ...added]
    this.oSelectedStudyInstanceUids = selection
  }

  @actionBound clearResults() {
    this.forget()
    this.oEntities = []
    this.oActionId++
    this.oBusy = false
    this.stopOpening()
  }

  @bind async submitForm(values: StudySearchValues, customDate: Date | null) {
    const { pacsStore, settingsStore } = this.rootStore
    const server = pacsStore.cSelectedPacs
    if (!server?.url) return
    dismissNotices()
    this.forget()
    this.builder = buildQuery(server.url, values, customDate)
    settingsStore.setDicomFormFields({ ...settingsStore.oDicomFormFields, [server.id]: values })
    await this.fetchData(server, 1)
  }

  @bind async goToPage(page: number) {
    const server = this.rootStore.pacsStore.cSelectedPacs
    if (!this.builder || !server || page < 1) return
    await this.fetchData(server, page)
  }

  /** Asks an archive for something below its own address, with the login that it was set up with. */
  @bind async qidoFetch(server: PacsServer, url: string): Promise<ArchiveAnswer> {
    const authorization = await this.getAuthorization(server)
    try {
      return await requestArchive(url, authorization)
    } catch (error) {
      if (!(error instanceof ArchiveError)) throw error
      // There is a login, but nobody can read it any more: a browser forgets how with each start.
      if (error.fault === 'login_refused' && server.username && !authorization) throw new ArchiveError('login_lost')
      // Many proxies let pages of other sites read good answers only, and keep back that the login is wrong.
      throw error.fault === 'unreachable' && authorization ? new ArchiveError('unreachable_login') : error
    }
  }

  /**
   * Whom a press on the name in one study means, with their names: who has this part in the chosen studies, or else in this
   * one.
   */
  getPeople(studyInstanceUid: string, field: PersonField): Record<string, string[]> {
    const chosen = Object.keys(this.oSelectedStudyInstanceUids).filter(uid => this.oSelectedStudyInstanceUids[uid])
    const list = (uids: string[]) => {
      const people: Record<string, string[]> = {}
      for (const uid of uids) {
        const id = this.studyInstanceUidToSuffix[uid]?.[field]
        const name = this.shownStudies.get(uid)?.[field] ?? ''
        if (id && !people[id]?.includes(name)) people[id] = [...(people[id] ?? []), name]
      }
      return people
    }
    const people = list(chosen)
    return Object.keys(people).length ? people : list([studyInstanceUid])
  }

  /** Opens the pressed study; where it is one of the chosen ones, all of these. */
  @bind async openStudyInQuorl(studyInstanceUid: string) {
    const server = this.rootStore.pacsStore.cSelectedPacs
    const pressed = this.shownStudies.get(studyInstanceUid)
    if (!server || !pressed) return
    const studies = this.oSelectedStudyInstanceUids[studyInstanceUid] ? this.cSelectedStudies : [pressed]
    const opening = ++this.openings
    const isWanted = () => opening === this.openings
    const patients = listPatients(studies)
    if (patients.length > 1) {
      runInAction(() => (this.oOpeningPatients = patients))
      this.setMultiplePatientWarningId(crypto.randomUUID())
      await when(() => this.oMultiplePatientWarningId === null)
    }
    if (isWanted()) await new StudyLoaderStore(this.rootStore, server, isWanted).fetchStudiesSeries(studies)
  }

  /** What is being opened is no longer wanted. */
  @actionBound stopOpening() {
    this.openings++
    this.oMultiplePatientWarningId = null
  }

  @actionBound private forget() {
    this.builder = null
    this.oTotalCount = 0
    this.oIsTotalKnown = true
    this.oCurrentPage = 1
    this.oOutcome = null
    this.applySelection({})
    this.shownStudies.clear()
    for (const uid of Object.keys(this.studyInstanceUidToSuffix)) delete this.studyInstanceUidToSuffix[uid]
  }

  private async getAuthorization(server: PacsServer): Promise<string | null> {
    const fallback = getFallbackAuthorization(server.url)
    if (fallback) return fallback
    const login = await this.rootStore.pacsStore.getDecryptedCredentials(server)
    return getBasicAuth(login?.username, login?.password)
  }

  private async fetchStudies(server: PacsServer, url: string): Promise<ArchiveAnswer> {
    if (this.plainArchives.has(server.url)) return this.qidoFetch(server, url)
    try {
      return await this.qidoFetch(server, url + COLUMN_FIELDS)
    } catch (error) {
      if (!(error instanceof ArchiveError) || error.status !== 400) throw error
      const answer = await this.qidoFetch(server, url)
      this.plainArchives.add(server.url)
      return answer
    }
  }

  private async isDecoding(server: PacsServer): Promise<boolean> {
    const known = this.decoding.get(server.url)
    if (known !== undefined) return known
    try {
      const { items } = await this.qidoFetch(server, getDecodingTest(server.url))
      this.decoding.set(server.url, items.length > 0)
      return items.length > 0
    } catch (error) {
      if (!(error instanceof ArchiveError && error.status)) throw error
      // It refuses to search for everybody. One that fails has said nothing: better to search twice than to miss somebody.
      return error.status < 500
    }
  }

  private async fetchPage(
    server: PacsServer,
    builder: QidoQueryBuilder,
    page: number,
    isLate: () => boolean,
  ): Promise<ArchiveAnswer> {
    const url = builder.goToPage(page).build()
    const ask = (address: string) => {
      if (isLate()) throw new Error('Another search was made')
      return this.fetchStudies(server, address)
    }
    const isPlain = !needsDecoding(url)
    if (isPlain || this.decoding.get(server.url) !== false) {
      const answer = await ask(url)
      if (answer.items.length) return answer
      if (isPlain || (await this.isDecoding(server))) {
        if (page === 1) return answer
        // Some archives find nothing after the first page when a modality is asked for, but do when they begin anew.
        const all = await ask(builder.readToPage(page).build())
        return { ...all, items: all.items.slice((page - 1) * QIDO_PAGE_SIZE, page * QIDO_PAGE_SIZE) }
      }
    }
    return searchUndecoded(url, page, ask)
  }

  private async fetchData(server: PacsServer, page: number) {
    const builder = this.builder!
    const generation = runInAction(() => {
      this.oBusy = true
      return ++this.oActionId
    })
    const isLate = () => generation !== this.oActionId
    try {
      const answer = await this.fetchPage(server, builder, page, isLate)
      if (!isLate()) this.showAnswer(server, page, answer)
    } catch (error) {
      if (isLate()) return
      if (!(error instanceof ArchiveError)) console.error(error)
      this.handleFetchError(server, page, error instanceof ArchiveError ? error : new ArchiveError('not_dicom'))
    }
  }

  @actionBound private showAnswer(server: PacsServer, page: number, { items, more }: ArchiveAnswer) {
    const start = (page - 1) * QIDO_PAGE_SIZE
    // An archive that knows no pages sends everything each time.
    const isWhole = items.length > QIDO_PAGE_SIZE
    const shown = isWhole ? items.slice(start, start + QIDO_PAGE_SIZE) : items
    const studies = new Map(shown.map(study => [getString(study, UID), study]))
    studies.delete('')
    if (!studies.size && page === 1) {
      notifyInfo(t('flash.no_result_found'))
      return this.handleNothing({ server: join(server.title, this.builder!.getModality()), error: null })
    }
    this.oBusy = false
    if (!studies.size) {
      // The page before was full. It stays, and is now known to be the last one.
      this.oTotalCount = start
      this.oIsTotalKnown = true
      return
    }
    if (page === 1 || !this.oIsTotalKnown) {
      this.oTotalCount = isWhole ? items.length : start + studies.size + (more ?? 0)
      this.oIsTotalKnown = isWhole || more !== null || studies.size < QIDO_PAGE_SIZE
    }
    this.oCurrentPage = page
    this.oEntities = Array.from(studies, ([uid, study]) => {
      const entity = mapToQidoEntity(study)
      const suffixes = extractSuffixes(study)
      this.shownStudies.set(uid, entity)
      if (Object.keys(suffixes).length) this.studyInstanceUidToSuffix[uid] = suffixes
      return entity
    })
  }

  @actionBound private handleFetchError(server: PacsServer, page: number, error: ArchiveError) {
    const text = t('flash.errors.something_went_wrong')
    if (page === 1) {
      notifyError(text)
      this.handleNothing({ server: server.title, error })
    } else {
      // What was found and chosen before stays when another page doesn't come.
      notifyError(text, labelled(server.title, describeFault(error, server.title)))
      this.oBusy = false
    }
  }

  @actionBound private handleNothing(outcome: Outcome) {
    this.forget()
    this.oEntities = []
    this.oBusy = false
    this.oOutcome = outcome
  }
}
