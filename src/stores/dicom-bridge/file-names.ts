import { isPathPart } from 'src/core/addresses/path-part'
import { DICOM_BRIDGE_ERRORS } from './bridge-errors'

const INBOX_USER_ID_MARKER = 'QLID#'

/**
 * To whom a file of the automatic inbox goes: "scan_QLID#1000000000000014QLID#1000000000000022.zip". A text instead of a
 * list says why nobody is named.
 */
export function readUserIds(fileName: string): string[] | string {
  if (!fileName.split('_').at(-1)) return DICOM_BRIDGE_ERRORS.USER_IDS_NOT_FOUND_FILE_NAME
  const [, ...ids] = fileName.replace(/\.zip/i, '').split(INBOX_USER_ID_MARKER)
  return ids.length ? [...new Set(ids)] : DICOM_BRIDGE_ERRORS.NO_USER_ID
}

/** Files that Windows and macOS put into folders by themselves, whenever somebody looks into them. */
export const isSystemFile = (fileName: string) => /^(thumbs\.db|desktop\.ini|\.ds_store|\._.*)$/i.test(fileName)

/** The address of a local file, whatever characters its name has. */
export const toFileUrl = (path: string) =>
  `file://${path
    .replaceAll('\\', '/')
    .split('/')
    .map(part => encodeURIComponent(part).replaceAll('%3A', ':'))
    .join('/')}`

/** Images have one of these endings, a number, or none. */
const OTHER_ENDING = /\.(?!(dcm|dicom|ima|zip)$)[a-z]\w*$/i

/**
 * The sender has chosen the name: it must stay in the folder, on every system. That the file is an image, the sender
 * says too: no program must lie there that a press could start.
 */
export function getExportName(name: string): string {
  const plain = name
    .split(/[/\\]/)
    .at(-1)!
    .replace(/[\p{Cc}<>:"|?*]/gu, '_')
    .slice(-200)
    .replace(/[. ]+$/, '')
  const isSafe: boolean = isPathPart(plain)
  return (isSafe ? plain : `_${plain}`) + (OTHER_ENDING.test(plain) ? '.dcm' : '')
}

/** Whether a path leads into a folder. */
export function isBelow(folder: string, path: string): boolean {
  const plain = (text: string) => text.replaceAll('\\', '/').replace(/\/+$/, '')
  return plain(path).startsWith(`${plain(folder)}/`)
}
