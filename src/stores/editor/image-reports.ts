import { BaseStore } from 'src/core/base/base-store'
import type { FoundImages } from 'src/imaging/files/read-images'
import type { AddedSource } from './image-sources'

const getName = (path: string) => path.split('/').at(-1)!

type Lacking = readonly { path: string }[]

/** What people write, photograph and record. */
const READABLE = /\.(docx?|odt|rtf|txt|xlsx?|ods|csv|pptx?|odp|jpe?g|png|tiff?|heic|zip|mp3|m4a|wav|mp4|mov)$/i
const PROGRAM = /\.(exe|dll|jar|so|dylib|sh|bat)$/i
const COMES_ALONG = /^(readme|licen[cs]e|[.~])/i

const MAX_NAMES = 10

/** What somebody may miss beside the images. Most discs also bring a viewer, with its pictures and manuals. */
function findMissed(others: Lacking): string[] {
  const paths = others.map(({ path }) => path)
  const depth = Math.min(...paths.map(path => path.split('/').length))
  const getBranch = (path: string) => path.split('/').slice(0, depth).join('/')
  const programs = new Set(paths.filter(path => PROGRAM.test(path)).map(getBranch))
  const missed = paths.filter(path => READABLE.test(path) && !programs.has(getBranch(path))).map(getName)
  return missed.filter(name => !COMES_ALONG.test(name))
}

/** `documents` are those of a disc with several patients; `others` never come along. */
export function reportLeftOut(documents: Lacking, others: Lacking) {
  const names = [...documents.map(({ path }) => getName(path)), ...findMissed(others)]
  if (!names.length) return
  const message = documents.length ? 'flash.errors.documents_left_out' : 'flash.errors.files_left_out'
  const more = names.length > MAX_NAMES ? ' …' : ''
  BaseStore.emitWarning({ flash: true, message, options: { names: names.slice(0, MAX_NAMES).join(', ') + more } })
}

/** `one` and `several` are messages about the first of them, and how many more there are. */
function reportLacking(files: Lacking, one: string, several: string) {
  if (!files.length) return
  const options = { name: getName(files[0].path), count: files.length - 1 }
  BaseStore.emitError({ flash: true, message: files.length > 1 ? several : one, options })
}

/** Lists of discs write names in capitals, and know nothing of the folder in which the disc lies. */
const isListed = (listed: string, path: string) => `/${path}`.toUpperCase().endsWith(`/${listed}`.toUpperCase())

/** Tells which files were no use, and what that means for the others. */
export function reportFiles({ images, broken, missing, lists, others, documents }: FoundImages<AddedSource>) {
  for (const { reason } of broken) console.error(`An image was not read: ${reason}`)
  reportLacking(broken, 'flash.errors.image_broken', 'flash.errors.images_broken')
  if (images.length) {
    const gone = missing.filter(({ path }) => !broken.some(file => isListed(path, file.path)))
    reportLacking(gone, 'flash.errors.image_missing', 'flash.errors.images_missing')
  } else if (!broken.length) reportNothing({ lists, others, documents })
}

function reportNothing({ lists, others, documents }: Pick<FoundImages<AddedSource>, 'lists' | 'others' | 'documents'>) {
  const [list] = lists
  const [inside] = [...others, ...documents].filter(({ file }) => !file)
  if (list) {
    const options = { name: getName(list.path) }
    BaseStore.emitError({ flash: true, message: 'flash.errors.only_list_of_images', options })
  } else if (inside) {
    const options = { name: inside.path.split('/')[0] }
    BaseStore.emitError({ flash: true, message: 'flash.errors.no_images_in_folder', options })
  }
}
