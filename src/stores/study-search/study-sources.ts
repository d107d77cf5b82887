/*
 * Turns the series found in an archive into sources for the viewer. The studies are flattened into
 * one list of series, and for each series it is decided whether a login goes along before
 * `toSource` builds the record. The login is bound to one origin, that of the first readable
 * address in the whole payload, so the order of the payload matters.
 */
import { getBasicAuth } from 'src/core/addresses/basic-auth'
import { getFallbackAuthorization } from 'src/core/study-search/demo-archive'
import type { OpenStudyPayload, SeriesItem, SeriesMetadata } from 'src/core/study-search/messages'
import { AttachmentType } from 'src/core/media/file-types'
import { getSopClassType, Modality } from 'src/core/viewer/dicom-kinds'
import type { ViewerSource } from '../viewer/sources/viewer-source'

const THUMB_SIZE = '256,256'
const MODALITIES: readonly string[] = Object.values(Modality)

/**
 * Null instead of an exception, so that one unreadable address doesn't stop the others.
 */
const originOf = (url: string) => (URL.canParse(url) ? new URL(url).origin : null)

/** Where an archive draws one frame of an image, small: the first, unless another one is wanted. */
export function getThumbUrlByWado(instanceUrl: string, frame = 1): string {
  if (!URL.canParse(instanceUrl)) return instanceUrl
  const url = new URL(instanceUrl)
  // An old viewport would otherwise stand beside the new one.
  url.searchParams.delete('viewport')
  const path = url.pathname.replace(/\/$/, '')
  // `frames` is undefined without such a part, empty when the path ends with it, and "/4" when a
  // frame is named. The branches rest on this difference; a frame in the address wins over the
  // argument.
  const [, frames] = /\/frames(.*)$/i.exec(path) ?? []
  if (frames === undefined) url.pathname = `${path}/frames/${frame}/rendered`
  else if (!frames) url.pathname = `${path}/${frame}/rendered`
  else if (!path.includes('/rendered')) url.pathname = `${path}/rendered`
  // Archives don't take the comma in its escaped form.
  url.search += `${url.search ? '&' : '?'}viewport=${THUMB_SIZE}`
  return url.href
}

function toSource(
  seriesId: string,
  items: readonly SeriesItem[],
  metadata: SeriesMetadata,
  authorization: string | null,
): ViewerSource {
  // Four items give index 2, one gives 0; none gives undefined, and then no thumbnail.
  const middle = items[items.length < 2 ? 0 : Math.floor(items.length / 2)]
  return {
    id: seriesId,
    name: '',
    size: 0,
    type: 'application/dicom',
    srcs: items.map(({ url }) => url),
    ...(authorization && { srcAuth: { basic: authorization } }),
    thumbSrc: middle && getThumbUrlByWado(middle.url),
    attachmentType: AttachmentType.MedicalImage,
    isAudioRecordedInQuorl: false,
    audioHasThumb: false,
    dicomMetadata: {
      ...metadata,
      modality: MODALITIES.includes(metadata.modality) ? metadata.modality : Modality.OT,
      sopClassType: getSopClassType(metadata.sopClassId),
    },
    dicomWadoMetadata: items.map(({ numberOfFrames = 0 }) => numberOfFrames),
    createdAt: Date.now(),
  }
}

/** A viewer's source for each series that was found in an archive. The login goes to that archive only. */
export function getStudySources({ data, username, password }: OpenStudyPayload): ViewerSource[] {
  const basic = getBasicAuth(username, password)
  const series = Object.values(data).flatMap(study => Object.entries(study))
  // Without any readable address this is undefined, which equals no null from `originOf`, so such
  // items get no login.
  const home = series.flatMap(([, { items }]) => items.map(({ url }) => originOf(url))).find(Boolean)
  return series.map(([id, { items, metadata }]) => {
    // True for a series without items as well, hence the check of the length before `items[0]` is
    // read.
    const isAtHome = items.every(({ url }) => originOf(url) === home)
    const fallback = items.length ? getFallbackAuthorization(items[0].url) : null
    return toSource(id, items, metadata, isAtHome ? (basic ?? fallback) : null)
  })
}
