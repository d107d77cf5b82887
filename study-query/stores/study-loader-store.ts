import type { OpenStudyPayload, SeriesItem, SeriesMetadata, StudySeriesMap } from 'src/core/study-search/messages'
import { MAX_FRAMES } from 'src/core/viewer/dicom-kinds'
import { notifyError, notifyWaiting } from '../notices'
import { ArchiveError } from '../search/archive-request'
import { describeFault } from '../search/describe-fault'
import { type DicomJson, extractSeriesDate, getNumber, getString } from '../search/dicom-json-reader'
import type { QidoEntity } from '../search/qido-entity'
import { t } from '../texts'
import type { PacsServer } from './pacs-store'
import type { QidoRootStore } from './qido-root-store'

type SeriesMap = StudySeriesMap[string]

const SERIES_UID = '0020000E'
const SERIES_NUMBER = '00200011'
const INSTANCE_UID = '00080018'
const INSTANCE_NUMBER = '00200013'
const RETRIEVE_URL = '00081190'
const FRAMES = '00280008'

const describe = (error: unknown) => (error instanceof ArchiveError ? describeFault(error) : String(error))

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
): SeriesMetadata => ({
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

/**
 * Where an image is fetched from. The login goes along: an address that the archive names elsewhere, such as the one it
 * has behind a proxy, is replaced by its place below the address that the login belongs to.
 */
export function getInstanceUrl(instance: DicomJson, seriesUrl: string): string {
  const named = getString(instance, RETRIEVE_URL)
  const url = URL.canParse(named, seriesUrl) ? new URL(named, seriesUrl) : null
  if (named && url?.origin === new URL(seriesUrl).origin) return url.href
  return `${seriesUrl}/instances/${encodeURIComponent(getString(instance, INSTANCE_UID))}`
}

/** Collects what the viewer needs to know of some studies, and hands it over. Made anew for each opening. */
export class StudyLoaderStore {
  private readonly groupedData: StudySeriesMap = {}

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
      const loaded = studies.filter(({ studyInstanceUid }) => studyInstanceUid in this.groupedData)
      const data = Object.fromEntries(
        loaded.map(({ studyInstanceUid }) => [studyInstanceUid, this.groupedData[studyInstanceUid]]),
      )
      const payload: OpenStudyPayload = { data, ...credentials }
      iframeComStore.openStudy(payload)
    } finally {
      dismiss()
    }
  }

  /** A study that can't be read is told, and keeps no other one from being opened. */
  private async fetchSeriesAndInstances(study: QidoEntity) {
    const url = `${this.server.url}/studies/${encodeURIComponent(study.studyInstanceUid)}`
    try {
      const items = await this.fetchAll(`${url}/series`, SERIES_UID, SERIES_NUMBER)
      const named = items.filter(series => getString(series, SERIES_UID))
      const loaded = await Promise.all(named.map(series => this.fetchInstances(study, series, url)))
      const kept: SeriesMap = Object.fromEntries(loaded.filter(entry => entry !== null))
      this.groupedData[study.studyInstanceUid] = kept
      if (items.length && !Object.keys(kept).length) this.tellFailure(t('archive.no_series'))
    } catch (error) {
      this.tellFailure(describe(error))
    }
  }

  /** Null for a series whose images can't be listed: the others are shown without it. */
  private async fetchInstances(study: QidoEntity, series: DicomJson, studyUrl: string) {
    const uid = getString(series, SERIES_UID)
    const url = `${studyUrl}/series/${encodeURIComponent(uid)}`
    try {
      const instances = await this.fetchAll(`${url}/instances`, INSTANCE_UID, INSTANCE_NUMBER)
      const items = instances.map(
        (instance): SeriesItem => ({
          url: getInstanceUrl(instance, url),
          numberOfFrames: getFrames(instance),
        }),
      )
      return [uid, { items, metadata: buildSeriesMetadata(series, instances, study) }] as const
    } catch (error) {
      const name = getString(series, '0008103E') || getString(series, SERIES_NUMBER) || uid
      this.tellFailure(t('archive.series_missing', { name, reason: describe(error) }))
      return null
    }
  }

  /**
   * Archives may send long lists in parts, and say how much is left. One that sends the same part for ever has no more
   * to say. Many list images as they came in: here they stand as they were taken.
   */
  private async fetchAll(url: string, uidTag: string, numberTag: string): Promise<DicomJson[]> {
    const items = new Map<string, DicomJson>()
    for (;;) {
      const { size } = items
      const answer = await this.rootStore.qidoStore.qidoFetch(this.server, size ? `${url}?offset=${size}` : url)
      for (const item of answer.items) items.set(getString(item, uidTag), item)
      if (!answer.more || items.size === size) {
        return [...items.values()].sort((a, b) => getNumber(a, numberTag) - getNumber(b, numberTag))
      }
    }
  }

  private tellFailure(error: string) {
    if (this.isWanted()) notifyError(t('flash.errors.error_fetching_series', { error }))
  }
}
