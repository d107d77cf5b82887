import { AccountType } from 'src/core/accounts/account-types'
import { workSideBySide } from 'src/core/concurrency/side-by-side'
import { Adapters } from '../adapters'
import { insertRow } from '../adapters/columns'
import type { FilesApi } from '../files-api'
import type { FullContact, ShortContact } from '../records'
import type { SQLValue } from '../sql-connection'
import { IS_CONFERENCE } from './conferences'
import { readPicturedIds } from './pictured-ids'
import { readByKeys, readRow, readRows, type Sql, write } from './sql'

const { Contact } = Adapters.SQLite

/** What a fetched profile must not undo: a deletion, and the name that this user gave. */
const KEPT = new Set(['id', 'deleted', 'localName'])

const SIDE_BY_SIDE = 8

/** Some screens full; a picture is a text of about 15 KB. */
const KEPT_PICTURES = 300

/** Before the id of somebody gone: a row of the settings for each picture that the disk would not give up. */
const LEFT_PICTURE = 'LeftPicture-'

const SHORT_COLUMNS = `id, updatedAt, accountType, deleted, name, firstName, email, parentCompanyId, country, city,
  localName, pushAvailable, gender`

const names = (table: string, condition: string) => `EXISTS (SELECT 1 FROM ${table} WHERE ${condition})`

/** Whoever is named by a chat, a message, a call, a list or another contact. What waits to be sent names people in its text. */
const IS_NEEDED = [
  names('Chat', 'contactId = c.id'),
  names('Message', 'senderId = c.id'),
  names('MessageReceiver', 'contactId = c.id'),
  `c.id IN (SELECT key FROM Message, json_each(cHistory) WHERE ${IS_CONFERENCE})`,
  names('Block', 'id = c.id'),
  names('ContactBook b CROSS JOIN ContactBookMember m', 'm.contactBookId = b.id AND m.contactId = c.id'),
  names('Contact', 'parentCompanyId = c.id AND id <> c.id'),
  names('Contact', 'parentDepartmentId = c.id AND id <> c.id'),
  ...['OutgoingQmail', 'QmailNotice', 'BridgeSending', 'Setting'].map(table => names(table, 'instr(value, c.id)')),
].join(' OR ')

const IN_LIST = 'IN (SELECT value FROM json_each(?))'

export function contactTable(sql: Sql & { readonly files: FilesApi }) {
  const readColumns = (name: string, columns: string, id: string) =>
    readRow(sql, `PrivateSQL.Contact.${name}`, `SELECT ${columns} FROM Contact WHERE id = ?`, [id])

  const update = (name: string, assignments: string, ...values: SQLValue[]) =>
    write(sql, `PrivateSQL.Contact.${name}`, `UPDATE Contact SET ${assignments} WHERE id = ?`, values)

  /** Reading a picture costs more than all the rest of a contact. Those that were asked for last, in that order. */
  const pictures = new Map<string, ReturnType<typeof readAvatars>>()

  /** Where the files can tell who has a picture: most contacts have none, and looking for one takes as long as reading it. */
  let pictured: Promise<Set<string> | undefined> | undefined

  async function writeAvatar(local: boolean, id: string, avatar?: string | false) {
    // The address of the stored file itself: it stays as it is.
    if (avatar && avatar.startsWith('file:')) return ''
    try {
      const failure = await (avatar ? sql.files.writeAvatar(local, id, avatar) : sql.files.removeAvatar(local, id))
      ;(await pictured)?.add(id)
      return failure
    } finally {
      pictures.delete(id)
    }
  }

  /** One that is in use, or that the disk keeps for another reason, is noted for the next start. */
  async function deletePictures(id: string) {
    const failures = [await writeAvatar(true, id), await writeAvatar(false, id)]
    const statement = failures.some(Boolean)
      ? "INSERT OR IGNORE INTO Setting VALUES (?, '{}')"
      : 'DELETE FROM Setting WHERE id = ?'
    await write(sql, 'PrivateSQL.Contact.deletePictures', statement, [LEFT_PICTURE + id])
  }

  async function deleteLeftPictures() {
    const statement = `SELECT id FROM Setting WHERE id GLOB '${LEFT_PICTURE}*'`
    for (const row of await readRows(sql, 'PrivateSQL.Contact.read.leftPictures', statement)) {
      const id = String(row.id).slice(LEFT_PICTURE.length)
      if (!(await readColumns('read.exist', 'id', id))) await deletePictures(id) // else they are back
    }
  }

  async function readAvatars(id: string) {
    const [avatar, localAvatar] = await Promise.all([
      sql.files.getAvatarUrl(false, id),
      sql.files.getAvatarUrl(true, id),
    ])
    return { ...(avatar && { avatar }), ...(localAvatar && { localAvatar }) }
  }

  function getContactAvatars(id: string) {
    const known = pictures.get(id) ?? readAvatars(id)
    pictures.delete(id)
    pictures.set(id, known)
    if (pictures.size > KEPT_PICTURES) pictures.delete(pictures.keys().next().value!)
    return known
  }

  /** `children` are the contacts on the way to this one: parents that lead back to them are left out. */
  async function readFull(id: string, children: string[] = []): Promise<FullContact | null> {
    const row = await readColumns('read.full', '*', id)
    if (!row) return null
    const contact = Contact.rowToFullObject(row)
    const readParent = async (parentId?: string) =>
      parentId && parentId !== id && !children.includes(parentId) ? readFull(parentId, [...children, id]) : null
    const [avatars, parentCompany, parentDepartment] = await Promise.all([
      getContactAvatars(id),
      readParent(contact.parentCompanyId),
      readParent(contact.parentDepartmentId),
    ])
    return {
      ...contact,
      ...avatars,
      ...(parentCompany && { parentCompany }),
      ...(parentDepartment && { parentDepartment }),
    }
  }

  async function readOwn(ids: readonly string[]): Promise<Map<string, FullContact>> {
    const rows = await readByKeys(
      sql,
      'PrivateSQL.Contact.read.many',
      ids,
      places => `SELECT * FROM Contact WHERE id IN (${places})`,
    )
    const contacts = rows.map(Contact.rowToFullObject)
    pictured ??= readPicturedIds(sql.files)
    const known = await pictured
    for (const contact of contacts) if (!known || known.has(contact.id)) contact.hasStoredPictures = true
    return new Map(contacts.map(contact => [contact.id, contact]))
  }

  /** For lists: without pictures. Each with its parents, who are shared and come without their own. */
  async function readMany(ids: readonly string[]): Promise<Map<string, FullContact>> {
    const contacts = await readOwn(ids)
    const parentsIds = [...contacts.values()].flatMap(({ parentCompanyId, parentDepartmentId }) =>
      [parentCompanyId, parentDepartmentId].filter(id => id !== undefined),
    )
    const parents = await readOwn([...new Set(parentsIds)])
    for (const contact of contacts.values()) {
      const parentCompany = parents.get(contact.parentCompanyId ?? '')
      const parentDepartment = parents.get(contact.parentDepartmentId ?? '')
      if (parentCompany) contact.parentCompany = parentCompany
      if (parentDepartment) contact.parentDepartment = parentDepartment
    }
    return contacts
  }

  /** The user has chosen a picture for them. */
  const findPortrayed = async (ids: readonly string[]) => {
    const pictures = await Promise.all(
      workSideBySide(ids, SIDE_BY_SIDE, async id => ((await sql.files.getAvatarUrl(true, id)) ? id : [])),
    )
    return pictures.flat()
  }

  /**
   * Answers those who are gone. Their pictures go first: without its row nobody would find one again. Who wasn't asked
   * for stays where the user has given them a name or a picture.
   */
  async function deleteUnneeded(
    asked: readonly string[] | null,
    kept: readonly string[],
    isAskedFor = asked !== null,
  ): Promise<string[]> {
    const which = [asked && `id ${IN_LIST}`, !isAskedFor && 'localName IS NULL'].filter(Boolean).join(' AND ')
    const statement = `FROM Contact AS c WHERE ${which} AND id NOT ${IN_LIST} AND NOT (${IS_NEEDED})`
    const values = [...(asked ? [JSON.stringify(asked)] : []), JSON.stringify(kept)]
    const columns = 'id, parentCompanyId, parentDepartmentId'
    const rows = await readRows(sql, 'PrivateSQL.Contact.read.unneeded', `SELECT ${columns} ${statement}`, values)
    const portrayed = isAskedFor ? [] : await findPortrayed(rows.map(({ id }) => id))
    const found = rows.filter(({ id }) => !portrayed.includes(id))
    if (!found.length) return []
    const ids: string[] = found.map(({ id }) => id)
    await Promise.all(workSideBySide(ids, SIDE_BY_SIDE, deletePictures))
    const deletion = `DELETE ${statement} AND id ${IN_LIST}`
    await write(sql, 'PrivateSQL.Contact.delete', deletion, [...values, JSON.stringify(ids)])
    const parents = found.flatMap(({ parentCompanyId, parentDepartmentId }) => [parentCompanyId, parentDepartmentId])
    const left = parents.filter(id => id && !ids.includes(id))
    return left.length ? [...ids, ...(await deleteUnneeded(left, kept, false))] : ids
  }

  const readName = async (id: string): Promise<string | undefined> =>
    (await readColumns('read.name', 'name', id))?.name || undefined

  return {
    createUpdate: async (contact: FullContact) => {
      await writeAvatar(false, contact.id, contact.avatar)
      const row = Contact.fullObjectToRow(contact)
      const onConflict = { key: 'id', update: Object.keys(row).filter(column => !KEPT.has(column)) }
      await sql.executeStatement('PrivateSQL.Contact.createUpdate', insertRow('Contact', row, { onConflict }))
    },

    read: {
      short: async (id: string): Promise<ShortContact | null> => {
        const row = await readColumns('read.short', SHORT_COLUMNS, id)
        if (!row) return null
        const { parentCompanyId, ...contact } = Contact.shortRowToObject(row)
        const companyName = parentCompanyId && (await readName(parentCompanyId))
        return { ...contact, ...(companyName && { companyName }), ...(await getContactAvatars(id)) }
      },
      full: (id: string) => readFull(id),
      pictures: (id: string) => getContactAvatars(id),
      many: readMany,
      exist: async (id: string): Promise<boolean> => !!(await readColumns('query.existById', 'id', id)),
      name: readName,
      /** Whether somebody else bears the same one name, and another one that begins alike. */
      hasNamesake: async (id: string, name: string, firstName: string, lastNameIsFirst: boolean): Promise<boolean> => {
        const [whole, cut] = lastNameIsFirst ? ['name', 'firstName'] : ['firstName', 'name']
        const row = await readRow(
          sql,
          'PrivateSQL.Contact.read.hasNamesake',
          `SELECT id FROM Contact WHERE ${whole} = ? AND substr(${cut}, 1, 1) = substr(?, 1, 1) AND id <> ?
            AND localName IS NULL LIMIT 1`,
          lastNameIsFirst ? [name, firstName, id] : [firstName, name, id],
        )
        return Boolean(row)
      },
      isUnknown: async (id: string): Promise<boolean> => {
        const row = await readColumns('read.accountType', 'accountType', id)
        return !row || row.accountType === AccountType.Unknown
      },
      updatedAt: async (id: string): Promise<number | null> =>
        (await readColumns('read.updatedAt', 'updatedAt', id))?.updatedAt ?? null,
      local: async (id: string): Promise<Pick<ShortContact, 'localName' | 'localAvatar'> | null> => {
        const row = await readColumns('read.localName', 'localName', id)
        if (!row) return null
        const { localAvatar } = await getContactAvatars(id)
        return { ...(row.localName && { localName: row.localName }), ...(localAvatar && { localAvatar }) }
      },
    },

    update: {
      /** For both values: null leaves what is there, anything else empty removes it. */
      local: async (id: string, localName?: string | false | null, localAvatar?: string | false | null) => {
        if (localAvatar !== null) await writeAvatar(true, id, localAvatar)
        if (localName !== null) await update('update.localName', 'localName = ?', localName || null, id)
      },
      updatedAt: (id: string, time: number) => update('update.updatedAt', 'updatedAt = ?', time, id),
      deleted: (id: string) => update('update.deleted', 'deleted = 1, pushAvailable = 0', id),
      email: (id: string, email: string) => update('update.email', 'email = ?', email, id),
    },

    /** People whom nothing here names any more, with their pictures. */
    delete: {
      unneeded: (ids: readonly string[], keptIds: readonly string[], areAskedFor: boolean) =>
        deleteUnneeded(ids, keptIds, areAskedFor),
      /** Of all, but for those to whom the user has given a name or a picture. */
      async allUnneeded(keptIds: readonly string[]) {
        const gone = await deleteUnneeded(null, keptIds)
        await deleteLeftPictures()
        return gone
      },
    },
  }
}
