import { isDrawing, openDrawing } from '../hostile-markup/drawings'
import { isPictureTooLarge, readSlice } from './picture-size'

/** Lists and calls show whatever people say they look like. Null for what would take the window down. */
export async function openPortrait(picture: Blob): Promise<Blob | null> {
  if (isDrawing(picture.type)) return openDrawing(picture)
  return (await isPictureTooLarge(readSlice(picture), true)) ? null : picture
}
