/*
 * Brings copied content into the composer in two phases: first everything slow is done, such as
 * reading sites and saving files, then the text goes in at one stroke. A reader gets the list
 * `saved`, enters its files there and returns a function that does the inserting, which runs only
 * if the message is still the same. The place of the caret is taken when the call begins, because
 * people go on writing while files load.
 */
import { readForeign } from 'src/api/foreign-site'
import { BaseStore } from 'src/core/base/base-store'
import { translate } from 'src/core/language/i18n'
import { isOpenableUrl } from 'src/core/addresses/external-url'
import { workSideBySide } from 'src/core/concurrency/side-by-side'
import { getExtension, makeDefaultFileName } from 'src/core/media/default-file-name'
import { MediaService } from 'src/storage/media-service'
import { PICTURE } from '../chat/clean-content'
import { MB } from '../communication/size-check'
import { readCopiedText } from './copied-text'
import { parseHtml } from './draft-html'
import { reportLate, type SavedFile } from './editor-files-store'
import type { EditorStore } from './editor-store'
import { linkAddresses } from './link-addresses'
import { joinLine } from './one-line'
import { cleanPastedHtml, type PastedPicture, placePictures, TABLE_LIMITS } from './pasted-html'
import { createLinkTile } from './tiles/link-tile'

/** Nothing of it gets into the message when that is sent or cleared meanwhile. */
const whileLoading = (editor: EditorStore, read: (saved: SavedFile[], isOver: () => boolean) => Promise<() => void>) =>
  editor.whileLoading(async isOver => {
    // Filled by `read` along the way instead of being returned: so files that were saved before an
    // error still reach `endSaving`.
    const saved: SavedFile[] = []
    try {
      const insert = await read(saved, isOver)
      // Nothing is awaited between this question and `insert()`, so the message can't be sent or
      // cleared in between.
      if (isOver())
        reportLate(
          editor._session,
          saved.map(({ file }) => file),
        )
      else insert()
    } finally {
      editor._editorFilesStore.endSaving(saved)
    }
  })

/**
 * The data come from copied HTML, so they are checked anew: without an openable address there is
 * no card, and a picture that doesn't match is left out. Each card gets a new id, so pasting twice
 * gives two different ones.
 */
function makeCard(editor: EditorStore, { dataset }: HTMLElement): string {
  const { linkPreviewUrl: url = '', linkPreviewTitle: title, linkPreviewSiteName: siteName } = dataset
  const { linkPreviewFavicon, linkPreviewDescription: description, linkPreviewImage } = dataset
  if (!isOpenableUrl(url)) return ''
  const [favicon, image] = [linkPreviewFavicon, linkPreviewImage].map(src =>
    src && PICTURE.test(src) ? src : undefined,
  )
  const label = translate('content.labels.tile_actions', { name: title || url })
  const data = { url, title, siteName, favicon, description, image }
  return createLinkTile(crypto.randomUUID(), data, editor._editorUiStore.cGrid, label)
}

/** What was copied from a message or a composer comes back as it was: with its looks, files and cards. */
export const insertCopy = (
  editor: EditorStore,
  html: string,
  insertText = editor.keepCaret(),
  insert = editor._editorFilesStore.keepPlace(),
): Promise<void> =>
  whileLoading(editor, async (saved, isOver) => {
    const { takeOver, attach } = editor._editorFilesStore
    const { element, files, cards } = await readCopiedText(html)
    const found: { place: Element; file: SavedFile | null }[] = []
    for (const { place, ...copied } of files) {
      // Null where a file can't be had; its place is then emptied, while the rest of the text
      // still comes.
      const file = await takeOver(copied, saved, isOver, insert)
      if (file) saved.push(file)
      found.push({ place, file })
    }
    return () => {
      // Files without any words or cards go in as files, not as a text.
      if (!element.textContent.trim() && !cards.length) return saved.length ? insert(saved) : undefined
      const put = (place: Element, tile: string) => place.replaceWith(...parseHtml(tile).childNodes)
      for (const { place, file } of found) put(place, file ? attach(file) : '')
      for (const card of cards) put(card, makeCard(editor, card))
      insertText(element.innerHTML)
    }
  })

const PICTURE_LIMIT = 20 * MB
const SIDE_BY_SIDE = 6
/** Sites that don't answer must not hold up the chat one after the other: then no other one is asked. */
const PATIENCE_MS = 15_000

/** Once, for all who get the message: their devices ask no site. */
async function fetchPicture(url: string): Promise<Blob | null> {
  const file = await readForeign(url, PICTURE_LIMIT)
  if (!file || file.isCut) return null
  // Only the type itself is handed on: "image/png; charset=x" becomes "image/png". What counts
  // afterwards is the type found here, so a page sent in place of a picture is dropped.
  const type = await MediaService.getMimeTypeFromBlob(new Blob([file.content], { type: file.type.split(';')[0] }))
  return type.startsWith('image/') ? new Blob([file.content], { type }) : null
}

/** By what it was said to show, and with the ending by which other programs open it. */
function namePicture(alt: string, type: string): string {
  if (!alt.trim()) return makeDefaultFileName(type)
  const extension = getExtension(type)
  // "Figure 1" of a PNG becomes "Figure 1.png", "scan.jpeg" stays, and "chart.v2" gets an ending
  // because "v2" is too short to be one.
  return !extension || /\.[a-z]{3,4}$/i.test(alt) ? alt : `${alt}.${extension}`
}

async function readPicture({ src, alt }: PastedPicture) {
  const blob = await (src.startsWith('data:') ? MediaService.getBlobFromUrl(src) : fetchPicture(src))
  return blob && { blob, name: namePicture(alt, blob.type) }
}

/** A text of another program, with its pictures. */
export const insertForeignHtml = (editor: EditorStore, html: string, insertText = editor.keepCaret()): Promise<void> =>
  whileLoading(editor, async (saved, isOver) => {
    const pasted = await cleanPastedHtml(html)
    const end = performance.now() + PATIENCE_MS
    // Asked when the turn of a picture comes, not beforehand. Pictures that carry their own data
    // ask no site, so they come even after the time is up.
    const isWanted = ({ src }: PastedPicture) => !isOver() && (src.startsWith('data:') || performance.now() < end)
    if (pasted.isFlat) BaseStore.emitWarning({ message: 'flash.warnings.table_too_large', options: TABLE_LIMITS })
    const reading = workSideBySide(pasted.pictures, SIDE_BY_SIDE, picture =>
      isWanted(picture) ? readPicture(picture) : null,
    )
    const pictures = await Promise.all(reading)
    const files = await editor._editorFilesStore.savePictures(pictures)
    // `files` keeps its nulls, since the marks in the text count by position; only this list goes
    // without them.
    saved.push(...files.filter(file => file !== null))
    return () => {
      const tiles = files.map(file => file && editor._editorFilesStore.attach(file))
      // Pictures come first: a mark right behind an address would otherwise be taken for a part of
      // it.
      insertText(joinLine(linkAddresses(placePictures(pasted, tiles))))
    }
  })
