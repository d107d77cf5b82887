import { sha256 } from 'src/core/bytes/sha256'
import type { FileRecord, MessageRecord } from 'src/storage/records'
import { removeOverrides } from '../editor/file-names'
import { MAX_LINE } from '../transfer/peer-messages'

const MARK = '_'

/** The id under which a message or file is stored when somebody else's has its own. `ownerId` makes it unique. */
export const bindId = (ownerId: string, id: string) => ownerId + MARK + getWireId(id)

/** As the author named it, and as all devices name it to each other. */
export const getWireId = (id: string) => id.slice(id.lastIndexOf(MARK) + 1)

type WithFiles = { eHtml?: string; files: readonly Pick<FileRecord, 'id'>[] }

/** Gives files other ids, in the text too, which names the place of each one. */
export function renameFiles<T extends WithFiles>(
  content: T,
  rename: (id: string) => string,
): Pick<T, 'eHtml' | 'files'> {
  const { eHtml, files } = content
  const ids = new Map(files.map(({ id }) => [id, rename(id)]))
  if ([...ids].every(([id, name]) => id === name)) return { eHtml, files }
  return {
    eHtml: eHtml?.replace(/data-file="([^"]*)"/g, (place, id) => (ids.has(id) ? `data-file="${ids.get(id)}"` : place)),
    files: files.map(file => ({ ...file, id: ids.get(file.id)! })),
  }
}

/** In a text, none stands alone: what begins at one is a file. */
const doubleLineBreaks = (text: string) => text.replaceAll('\n', '\n\n')

/** Its receivers keep no more of it. */
const keepName = (name: string) => removeOverrides(name).slice(0, MAX_LINE)

/**
 * Names a text, with what its files hold and pass for, as its author has written it: here its files can have other ids. No
 * author can make two texts of one name.
 */
export function getTextDigest(
  message: Pick<MessageRecord, 'eHtml'>,
  files: readonly Pick<FileRecord, 'id' | 'hash' | 'type' | 'name'>[],
): Promise<string> {
  const { eHtml = '' } = renameFiles({ ...message, files }, getWireId)
  const contents = files.map(({ id, hash, type, name }) => {
    const labels = doubleLineBreaks(type + keepName(name))
    return `\n${getWireId(id)} ${hash} ${type.length} ${labels}`
  })
  return sha256(doubleLineBreaks(eHtml) + contents.sort().join(''))
}
