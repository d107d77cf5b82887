import { KeyedQueue } from 'src/core/concurrency/keyed-queue'
import type { OpenStudyPayload, SeriesItem, SeriesMetadata, StudySeriesMap } from 'src/core/study-search/messages'
import { MAX_FRAMES } from 'src/core/viewer/dicom-kinds'
import { notifyError, notifyWaiting } from '../notices'
import { type ArchiveAnswer, ArchiveError } from '../search/archive-request'
import { describeFault } from '../search/describe-fault'
import { type DicomJson, extractSeriesDate, getNumber, getString, getValue } from '../search/dicom-json-reader'
import { clip, type QidoEntity } from '../search/qido-entity'
import { t } from '../texts'
import { Failures } from './failures'
import type { PacsServer } from './pacs-store'
import type { QidoRootStore } from './qido-root-store'

type SeriesMap = StudySeriesMap[string]

const SERIES_UID = '0020000E'
const SERIES_NUMBER = '00200011'
const INSTANCE_UID = '00080018'
const INSTANCE_NUMBER = '00200013'
const RETRIEVE_URL = '00081190'
const FRAMES = '00280008'
/** How many images a series has, as it says itself. */
const SERIES_LENGTH = '00201209'

const NOTHING: ArchiveAnswer = { items: [], more: null }

/** Twice as many as browsers send to one server at once. */
const MAX_REQUESTS = 12

const describeStudy = ({ patientLastFirstName, studyDescription, studyDateTime }: QidoEntity) =>
  [patientLastFirstName, studyDescription || studyDateTime].filter(Boolean).join(' · ')

/** 0 where the archive says nothing that can be true. */
function getFrames(instance: DicomJson): number {
  const frames = getNumber(instance, FRAMES)
  return Number.isInteger(frames) && frames > 0 && frames <= MAX_FRAMES ? frames : 0
}

const countFrames = (instances: readonly DicomJson[]) =>
  instances.reduce((sum, instance) => sum + (getFrames(instance) || 1), 0)

export const buildSeriesMetadata = (
  series: DicomJson,
  instances: readonly DicomJson[],
  row: QidoEntity,
): SeriesMetadata =>
  clip({
    patientName: row.patientLastFirstName || undefined,
    patientBirthDate: row.dateOfBirthTimestamp,
    patientSex: row.gender || undefined,
    studyId: row.studyInstanceUid,
    studyDate: row.studyDateTimestamp,
    studyDescription: row.studyDescription || undefined,
    seriesId: getString(series, SERIES_UID),
    seriesDescription: getString(series, '0008103E') || undefined,
    seriesNumber: getString(series, SERIES_NUMBER) || undefined,
    seriesLength: countFrames(instances),
    seriesDate: extractSeriesDate(series),
    modality: getString(series, '00080060'),
    sopClassId: instances.length ? getString(instances[0], '00080016') : '',
    institutionName: getString(series, '00080080') || undefined,
    accessionNumber: row.accessionNumber || undefined,
  })

/** Presentation states and the like may have no number: they come after the images. */
const getPlace = (item: DicomJson, tag: string) =>
  (getValue(item, tag) ?? '') === '' ? Number.MAX_SAFE_INTEGER : getNumber(item, tag)

/**
 * Where an image is fetched from. The login goes along: an address that the archive names elsewhere, such as the one it
 * has behind a proxy, is replaced by its place below the address that the login belongs to. A proxy may also have put a
 * path in front that the archive knows nothing of.
 */
export function getInstanceUrl(instance: DicomJson, seriesUrl: string): string {
  const named = getString(instance, RETRIEVE_URL)
  const url = URL.canParse(named, seriesUrl) ? new URL(named, seriesUrl) : null
  const own = new URL(`${seriesUrl}/instances/${encodeURIComponent(getString(instance, INSTANCE_UID))}`)
  return named && url?.origin === own.origin && !own.pathname.endsWith(url.pathname) ? url.href : own.href
}

/** Collects what the viewer needs to know of some studies, and hands it over. Made anew for each opening. */
export class StudyLoaderStore {
  private readonly groupedData = new Map<string, SeriesMap>()
  private readonly failedStudies = new Failures()
  private readonly failedSeries = new Failures()
  private readonly cutSeries = new Failures()
  private readonly lanes = new KeyedQueue()
  private requests = 0

  constructor(
    private readonly rootStore: QidoRootStore,
    private readonly server: PacsServer,
    /** Somebody may have pressed another study since. */
    private readonly isWanted: () => boolean,
  ) {}

  async fetchStudiesSeries(studies: readonly QidoEntity[]) {
    const dismiss = notifyWaiting(t('flash.opening_study_in_quorl'))
    const { iframeComStore, pacsStore } = this.rootStore
    try {
      const [credentials] = await Promise.all([
        pacsStore.getDecryptedCredentials(this.server),
        ...studies.map(study => this.fetchSeriesAndInstances(study)),
      ])
      if (!this.isWanted()) return
      this.tellFailures(studies.length > 1)
      const loaded = studies.flatMap(({ studyInstanceUid: uid }) => {
        const series = this.groupedData.get(uid)
        return series ? [[uid, series] as const] : []
      })
      const payload: OpenStudyPayload = { data: Object.fromEntries(loaded), ...credentials }
      iframeComStore.openStudy(payload)
    } finally {
      dismiss()
    }
  }

  /** A study that can't be read is told, and keeps no other one from being opened. */
  private async fetchSeriesAndInstances(study: QidoEntity) {
    const url = `${this.server.url}/studies/${encodeURIComponent(study.studyInstanceUid)}`
    try {
      const items = await this.fetchAll(`${url}/series`, [SERIES_UID, SERIES_NUMBER], describeStudy(study))
      const named = items.filter(series => getString(series, SERIES_UID))
      const loaded = await Promise.all(named.map(series => this.fetchInstances(study, series, url)))
      const kept: SeriesMap = Object.fromEntries(loaded.filter(entry => entry !== null))
      this.groupedData.set(study.studyInstanceUid, kept)
      // The viewer goes on showing what it shows: perhaps the images of somebody else.
      if (!Object.keys(kept).length) this.failedStudies.add(t('archive.no_series'), describeStudy(study))
    } catch (error) {
      this.failedStudies.add(this.explain(error), describeStudy(study))
    }
  }

  /** Null for a series whose images can't be listed: the others are shown without it. */
  private async fetchInstances(study: QidoEntity, series: DicomJson, studyUrl: string) {
    const uid = getString(series, SERIES_UID)
    const url = `${studyUrl}/series/${encodeURIComponent(uid)}`
    const name = getString(series, '0008103E') || getString(series, SERIES_NUMBER) || uid
    try {
      const instances = await this.listInstances(`${url}/instances`, name, getNumber(series, SERIES_LENGTH))
      const items = instances.map(
        (instance): SeriesItem => ({
          url: getInstanceUrl(instance, url),
          numberOfFrames: getFrames(instance),
        }),
      )
      return [uid, { items, metadata: buildSeriesMetadata(series, instances, study) }] as const
    } catch (error) {
      this.failedSeries.add(this.explain(error), name)
      return null
    }
  }

  /** Not every archive says without being asked that an image is a film, and not every one lets itself be asked. */
  private async listInstances(url: string, name: string, length: number): Promise<DicomJson[]> {
    const tags = [INSTANCE_UID, INSTANCE_NUMBER] as const
    try {
      return await this.fetchAll(`${url}?includefield=${FRAMES}`, tags, name, length)
    } catch (error) {
      if (!(error instanceof ArchiveError) || error.status !== 400) throw error
      return this.fetchAll(url, tags, name, length)
    }
  }

  /**
   * Archives may send long lists in parts, and say how much is left, but browsers may keep that back: `length` tells it,
   * too. One that sends the same part for ever has no more to say: what is missing of `name` is told. Many list images as
   * they came in: here they stand as they were taken.
   */
  private async fetchAll(
    url: string,
    [uidTag, numberTag]: readonly [uid: string, number: string],
    name: string,
    length = 0,
  ): Promise<DicomJson[]> {
    const items = new Map<string, DicomJson>()
    let wanted = length
    for (;;) {
      const { size } = items
      const asked = size ? `${url}${url.includes('?') ? '&' : '?'}offset=${size}` : url
      const answer = await this.ask(asked).catch(error => {
        // What has come is shown, and told to be less.
        if (size && size < wanted && error instanceof ArchiveError) return NOTHING
        throw error
      })
      for (const item of answer.items) items.set(getString(item, uidTag), item)
      wanted = Math.max(wanted, items.size + (answer.more ?? 0))
      if (items.size === size || items.size === wanted) {
        if (items.size < wanted) this.cutSeries.add('', name)
        return [...items.values()].sort((a, b) => getPlace(a, numberTag) - getPlace(b, numberTag))
      }
    }
  }

  /** What a request may take must not pass while the browser holds it back behind hundreds of others. */
  private ask(url: string): Promise<ArchiveAnswer> {
    return this.lanes.run(String(this.requests++ % MAX_REQUESTS), async () => {
      if (!this.isWanted()) throw new Error('Another study was pressed')
      return this.rootStore.qidoStore.qidoFetch(this.server, url)
    })
  }

  private explain(error: unknown): string {
    return error instanceof ArchiveError ? describeFault(error, this.server.title) : String(error)
  }

  private tellFailures(hasSeveral: boolean) {
    const tell = (error: string, detail?: string) =>
      notifyError(t('flash.errors.error_fetching_series', { error }), detail)
    // The last one lies in front: that says why.
    for (const { reason, names } of this.failedStudies.list()) tell(reason, hasSeveral ? names : undefined)
    for (const { reason, names } of this.failedSeries.list()) tell(t('archive.series_missing', { name: names, reason }))
    for (const { names } of this.cutSeries.list()) tell(t('archive.series_incomplete', { name: names }))
  }
}
