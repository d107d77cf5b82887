import { THUMB_SUFFIX } from 'src/core/media/file-types'
import type { ListType } from 'src/core/record-enums'
import type { FilesApi } from 'src/storage/files-api'
import type { PrivateSQL } from 'src/storage/private-sql'
import type { FileInput, UrlToFileInput } from '../editor/file-input'
import { describeLists, type SelectionData } from './selection-data'

/** A composed message that waits for being stored and sent. */
export type OutgoingQmail = {
  /** The message gets the same id: created anew after a break, it is not there twice. */
  id: string
  linkedId?: string
  content: string
  urlToFileInput: UrlToFileInput
  selectionData: SelectionData
  invitation: boolean
}

type StoredFile = Omit<FileInput, 'thumb'> & { url: string; thumbUrl?: string }
type StoredLists = [ListType, readonly string[]][]
type StoredQmail = Pick<OutgoingQmail, 'id' | 'linkedId' | 'content' | 'invitation'> & {
  files: StoredFile[]
  contacts: StoredLists
  emails: StoredLists
}

const toStored = ({ urlToFileInput, selectionData, ...qmail }: OutgoingQmail): StoredQmail => ({
  ...qmail,
  files: Array.from(urlToFileInput, ([url, { thumb, ...file }]) => ({ ...file, url, thumbUrl: thumb?.url })),
  contacts: [...selectionData.contactsIdsLists],
  emails: [...selectionData.emailsLists],
})

/** Addresses of files die with the page that made them: the content gets those of this one. */
async function fromStored(stored: StoredQmail, files: FilesApi): Promise<OutgoingQmail> {
  const { files: storedFiles, contacts, emails, ...qmail } = stored
  const urlToFileInput = new Map<string, FileInput>()
  for (const { url, thumbUrl, ...file } of storedFiles) {
    const blob = thumbUrl ? await files.getEditorFile(file.id + THUMB_SUFFIX) : null
    const thumb = blob && { blob, url: URL.createObjectURL(blob) }
    // A series is named by itself, not by an address.
    const newUrl = file.dicomMetadata ? url : ((await files.getEditorFileUrl(file.id)) ?? url)
    qmail.content = qmail.content.replaceAll(url, newUrl)
    if (thumbUrl && thumb) qmail.content = qmail.content.replaceAll(thumbUrl, thumb.url)
    urlToFileInput.set(newUrl, { ...file, thumb })
  }
  return { ...qmail, urlToFileInput, selectionData: describeLists(new Map(contacts), new Map(emails)) }
}

/** Keeps what has not been sent where the user's other data lies, so that it outlives the app's end. */
export class Outbox {
  /** Whose row may be there; true once it is. */
  private readonly rows = new Map<string, boolean>()

  constructor(private readonly db: Pick<PrivateSQL, 'OutgoingQmail' | 'files'>) {}

  /** All that waits from now on. What is not stored or removed this time is the next time. */
  async save(qmails: readonly OutgoingQmail[]): Promise<void> {
    const added = qmails.filter(({ id }) => !this.rows.get(id))
    const goneIds = [...this.rows.keys()].filter(id => !qmails.some(qmail => qmail.id === id))
    for (const { id } of added) this.rows.set(id, false)
    await this.db.OutgoingQmail.createDelete(
      added.map(qmail => [qmail.id, toStored(qmail)]),
      goneIds,
    )
    for (const { id } of added) this.rows.set(id, true)
    for (const id of goneIds) this.rows.delete(id)
  }

  async load(): Promise<OutgoingQmail[]> {
    const stored: ReadonlyMap<string, StoredQmail> = await this.db.OutgoingQmail.read.all()
    for (const id of stored.keys()) this.rows.set(id, true)
    return Promise.all(Array.from(stored.values(), qmail => fromStored(qmail, this.db.files)))
  }
}
