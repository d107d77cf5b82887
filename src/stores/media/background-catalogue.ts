import { isRecord } from 'src/core/validation/is-record'
import { getBlobFromUrl } from 'src/storage/media/addresses'

/** A picture, and the film that it stands for. */
export type BackgroundFiles = { picture: string; film?: string }

const MAX_ITEMS = 100
/** One part of a path, as a picture's or a film's has to be named. */
const NAME = /^[\w-]+\.(?:jpg|jpeg|png|webp)$/
const FILM_NAME = /^[\w-]+-v\.mp4$/

const matches = (name: unknown, pattern: RegExp): name is string => typeof name === 'string' && pattern.test(name)

/** What of a catalogue can be used. */
export function checkCatalogue(catalogue: unknown): BackgroundFiles[] {
  const items = isRecord(catalogue) && Array.isArray(catalogue.items) ? catalogue.items.slice(0, MAX_ITEMS) : []
  return items.filter(isRecord).flatMap(({ picture, video }) => {
    if (!matches(picture, NAME)) return []
    if (video === undefined) return [{ picture }]
    return matches(video, FILM_NAME) ? [{ picture, film: video }] : []
  })
}

export async function readCatalogue(folder: string): Promise<BackgroundFiles[]> {
  const file = await getBlobFromUrl(`${folder}catalogue.json?v=${crypto.randomUUID()}`)
  try {
    return checkCatalogue(file && JSON.parse(await file.text()))
  } catch {
    return []
  }
}
