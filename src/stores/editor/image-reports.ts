import { BaseStore } from 'src/core/base-store'
import type { FoundImages } from 'src/imaging/files/read-images'
import type { AddedSource } from './image-sources'

const getName = (path: string) => path.split('/').at(-1)!

/** Tells which files were no use, and what that means for the others. */
export function reportFiles({ images, broken, missing, lists, others, documents }: FoundImages<AddedSource>) {
  for (const { path, reason } of broken) console.error(`${path} was not read: ${reason}`)
  if (broken.length) {
    const message = broken.length > 1 ? 'flash.errors.images_broken' : 'flash.errors.image_broken'
    BaseStore.emitError({
      flash: true,
      message,
      options: { name: getName(broken[0].path), count: broken.length - 1 },
    })
  } else if (images.length && missing.length) {
    const message = missing.length > 1 ? 'flash.errors.images_missing' : 'flash.errors.image_missing'
    const options = { name: getName(missing[0].path), count: missing.length - 1 }
    BaseStore.emitError({ flash: true, message, options })
  } else if (!images.length) {
    const [list] = lists
    const [inside] = [...others, ...documents].filter(({ file }) => !file)
    if (list)
      BaseStore.emitError({
        flash: true,
        message: 'flash.errors.only_list_of_images',
        options: { name: getName(list.path) },
      })
    else if (inside)
      BaseStore.emitError({
        flash: true,
        message: 'flash.errors.no_images_in_folder',
        options: { name: inside.path.split('/')[0] },
      })
  }
}
