import { MessageType } from 'src/core/records/message-enums'
import { IS_UNREAD, UNREAD_INDEX } from './main/unread'
import type { ChatFilters, Period } from './records'
import { getMatchExpression } from './search-text'
import type { SQLStatement, SQLValue } from './sql-connection'

export type PageRequest = {
  /** The partner's id, or the user's own for the messages of all chats. */
  chatId: string
  ownId: string
  limit: number
  offset: number
  /** Empty where the database has no search. */
  phrase?: string
  period?: Period
  filters?: ChatFilters
  /** Else the newest come first. */
  oldestFirst?: boolean
}

/** A piece of SQL with the values of its placeholders. */
type Part = [sql: string, ...values: SQLValue[]]
type Condition = Part | false | 0 | '' | null | undefined

const receiver = (condition: string) =>
  `EXISTS (SELECT 1 FROM MessageReceiver r WHERE r.messageId = m.id AND ${condition})`
const HAS_FILES = 'EXISTS (SELECT 1 FROM File f WHERE f.messageId = m.id)'
/** By the numbers of their rows, which the search index shares: their ids stand beside the texts, and all of these would be read. */
const MATCHED = '(SELECT number FROM MatchedMessages)'

function join(operator: 'AND' | 'OR', conditions: Condition[]): Part {
  const given = conditions.filter(condition => !!condition)
  return [given.map(([sql]) => `(${sql})`).join(` ${operator} `), ...given.flatMap(([, ...values]) => values)]
}

const inChat = ({ chatId, ownId }: PageRequest): Part =>
  chatId === ownId
    ? [`m.senderId IS NULL OR ${receiver('r.contactId = ?')}`, ownId]
    : [
        `CASE WHEN m.senderId IS NULL THEN ${receiver('r.contactId = ?')}
          ELSE m.senderId = ? AND ${receiver('r.contactId = ?')} END`,
        chatId,
        chatId,
        ownId,
      ]

function isOpen({ chatId, ownId }: PageRequest): Part {
  const pending = receiver(`r.deliverTime IS NULL${chatId === ownId ? '' : ' AND r.contactId = ?'}`)
  return join('OR', [
    [`m.type = ? AND m.senderId IS NULL AND ${pending}`, MessageType.Editor, ...(chatId === ownId ? [] : [chatId])],
    ['m.type = ? AND m.cDuration IS NULL', MessageType.Call],
    ['m.type = ?', MessageType.ComAccess],
  ])
}

/** With `allQmails` the two other kinds can only be taken out, without it they are what is left. */
const isQmail = ({ allQmails, attachments, invitations }: ChatFilters): Part =>
  join('AND', [
    ['m.type = ?', MessageType.Editor],
    allQmails && !attachments && [`NOT ${HAS_FILES}`],
    allQmails && !invitations && ['m.subtype IS NULL'],
    !allQmails && join('OR', [attachments && [HAS_FILES], invitations && ['m.subtype = ?', 1]]),
  ])

function getKinds(filters: ChatFilters): Part[] {
  const { allQmails, attachments, invitations, calls, system } = filters
  const kinds: Condition[] = [
    (allQmails || attachments || invitations) && isQmail(filters),
    calls && ['m.type = ?', MessageType.Call],
    system && ['m.type = ?', MessageType.ComAccess],
  ]
  return kinds.filter(kind => !!kind)
}

type Candidates = { key: 'id' | 'rowid'; source: Part }

/** What surely holds the wanted messages and may be far smaller than the table: each of these by itself. */
function listCandidates({ chatId, ownId, phrase, filters }: PageRequest): Candidates[] {
  const found: Candidates[] = []
  const isUnread = filters && !filters.read
  const unread = `SELECT id FROM Message ${UNREAD_INDEX} WHERE ${IS_UNREAD}`
  if (chatId === ownId) {
    if (isUnread) found.push({ key: 'id', source: [unread] })
  } else if (isUnread) {
    found.push({ key: 'id', source: [`${unread} AND senderId = ? UNION ALL ${unread} AND senderId IS NULL`, chatId] })
  } else {
    const received = 'SELECT messageId FROM MessageReceiver WHERE contactId = ?'
    found.push({
      key: 'id',
      source: [`${received} UNION ALL SELECT id FROM Message WHERE senderId = ?`, chatId, chatId],
    })
  }
  if (phrase) {
    const linking = `SELECT rowid FROM Message WHERE linkedId IN (SELECT id FROM Message WHERE rowid IN ${MATCHED})`
    found.push({ key: 'rowid', source: [`SELECT number FROM MatchedMessages UNION ALL ${linking}`] })
  }
  return found
}

/** Up to so many candidates are quicker looked up and sorted than met on a walk through all messages by date. */
const FEW = 500

/**
 * One page of a chat's messages.
 *
 * Which road is short depends on the data: the walk by date finds the page of a busy chat at once, but would cross the
 * whole table for a chat with a handful of messages. So all roads stand in the statement, and the number of candidates
 * opens one of them. The indexes are named because the planner, which knows nothing of the data, takes others and sorts.
 */
export function getMessagePage(request: PageRequest): SQLStatement {
  const { phrase, period, filters, limit, offset, oldestFirst } = request
  const kinds = filters && getKinds(filters)
  const [conditions, ...values] = join('AND', [
    ['m.type <> ?', MessageType.Deleted],
    ['m.child IS NULL'],
    inChat(request),
    period?.from && ['m.createdAt >= ?', period.from],
    period?.to && ['m.createdAt <= ?', period.to],
    filters && !filters.incoming && ['m.senderId IS NULL'],
    filters && !filters.outgoing && ['m.senderId IS NOT NULL'],
    filters && !filters.read && ['m.read = 0'],
    filters && !filters.completed && isOpen(request),
    kinds && (kinds.length ? join('OR', kinds) : ['m.type IS NULL']),
    phrase && [
      `m.rowid IN ${MATCHED} OR EXISTS (SELECT 1 FROM Message l WHERE l.id = m.linkedId AND l.rowid IN ${MATCHED})`,
    ],
  ])
  const select = (index: string, ...more: string[]) =>
    `SELECT m.* FROM Message m ${index} WHERE ${[conditions, ...more].join(' AND ')}`
  const byDate = `INDEXED BY ${kinds?.length === 1 ? 'Message_type_createdAt_index' : 'Message_createdAt_index'}`
  const order = `ORDER BY createdAt ${oldestFirst ? '' : 'DESC'} LIMIT ? OFFSET ?`

  const candidates = listCandidates(request)
  if (!candidates.length) return { statement: `${select(byDate)} ${order}`, values: [...values, limit, offset] }
  const isMany = (place: number) => `(SELECT count(*) FROM Candidates${place}) = ${FEW}`
  const before = (place: number) => candidates.slice(0, place).map((_, i) => isMany(i))
  const roads = candidates.map(({ key }, i) =>
    select(
      key === 'id' ? 'INDEXED BY sqlite_autoindex_Message_1' : 'NOT INDEXED',
      ...before(i),
      `NOT ${isMany(i)}`,
      `m.${key} IN (SELECT key FROM Candidates${i})`,
    ),
  )
  const tables = [
    ...(phrase
      ? ['MatchedMessages (number) AS MATERIALIZED (SELECT rowid FROM MessageFts WHERE MessageFts MATCH ?)']
      : []),
    ...candidates.map(
      ({ source: [sql] }, i) => `Candidates${i} (key) AS MATERIALIZED (SELECT * FROM (${sql}) LIMIT ${FEW})`,
    ),
  ]
  return {
    statement: `WITH ${tables.join(', ')}
      ${[...roads, select(byDate, ...before(candidates.length))].join(' UNION ALL ')} ${order}`,
    values: [
      ...(phrase ? [getMatchExpression(phrase)] : []),
      ...candidates.flatMap(({ source: [, ...sourceValues] }) => sourceValues),
      ...[...roads, byDate].flatMap(() => values),
      limit,
      offset,
    ],
  }
}
