import { BaseStore } from 'src/core/base-store'
import type { FoundImages } from 'src/imaging/files/read-images'
import type { AddedSource } from './image-sources'

const getName = (path: string) => path.split('/').at(-1)!

type Lacking = readonly { path: string }[]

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
