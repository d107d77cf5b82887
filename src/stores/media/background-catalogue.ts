import { matching, optional } from 'src/core/validation/more-readers'
import { allFit, having, orNull } from 'src/core/validation/readers'
import { getBlobFromUrl } from 'src/storage/media/addresses'

/** A picture, and the film that it stands for. */
export type BackgroundFiles = { picture: string; film?: string }

const MAX_ITEMS = 100
/** One part of a path, as a picture's or a film's has to be named. */
const NAME = /^[\w-]+\.(?:jpg|jpeg|png|webp)$/
const FILM_NAME = /^[\w-]+-v\.mp4$/

const readItems = having<{ items: { picture: string; video?: string }[] }>({
  items: allFit(having({ picture: matching(NAME), video: optional(matching(FILM_NAME)) })),
})

/** What of a catalogue can be used. */
export const checkCatalogue = (catalogue: unknown): BackgroundFiles[] =>
  (orNull(() => readItems(catalogue))?.items ?? [])
    .slice(0, MAX_ITEMS)
    .map(({ picture, video }) => (video ? { picture, film: video } : { picture }))

export async function readCatalogue(folder: string): Promise<BackgroundFiles[]> {
  const file = await getBlobFromUrl(`${folder}catalogue.json?v=${crypto.randomUUID()}`)
  try {
    return checkCatalogue(file && JSON.parse(await file.text()))
  } catch {
    return []
  }
}
