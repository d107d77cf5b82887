/*
 * Writes the SQL that fills contacts, chats, messages and a contact book with made-up people.
 * Nothing runs here: the caller gets the statements, and each counts its rows itself with a
 * recursive query. Values follow from the row's number, so a person has the same id in every
 * table.
 */
import type { SQLStatement } from '../src/storage/sql-connection.ts'

const FIRST_NAMES = [
  'Anke',
  'Bruno',
  'Chiara',
  'David',
  'Elif',
  'Farid',
  'Greta',
  'Henrik',
  'Ines',
  'Jonas',
  'Katja',
  'Luis',
]
/**
 * The steps used with pick share no factor with the lengths of the lists, so every entry gets its
 * turn. Person 1 is Farid Hansen-1 from Wien. An apostrophe in a name would end the SQL text
 * around the list.
 */
const LAST_NAMES = [
  'Albrecht',
  'Brandt',
  'Costa',
  'Demir',
  'Engel',
  'Fischer',
  'Gruber',
  'Hansen',
  'Ivanov',
  'Jung',
  'Keller',
  'Lang',
  'Meyer',
  'Novak',
  'Otto',
  'Peters',
  'Richter',
  'Santos',
  'Tanaka',
  'Vogel',
  'Weber',
  'Yilmaz',
  'Zimmer',
]
const CITIES = ['Berlin', 'Hamburg', 'Lisboa', 'Milano', 'Paris', 'Wien']
/** Everybody works at one of so many clinics. */
const CLINICS = 200

/** The value at a changing place of a list. */
const pick = (list: readonly string[], step: number) =>
  `json_extract('${JSON.stringify(list)}', '$[' || (i * ${step} % ${list.length}) || ']')`

/** People with a chat each, who are also the members of a contact book. Their ids begin with a 3. */
export function samplePeople(count: number, bookId: string): SQLStatement[] {
  // Counts from 0 to last - 1. The 0 comes untested, so there is at least one row.
  const number = (last: number) =>
    `WITH RECURSIVE number (i) AS (SELECT 0 UNION ALL SELECT i + 1 FROM number WHERE i < ${last - 1})`
  const person = "printf('3%015d', i)"
  const now = Date.now()
  // Both inserts into Contact have to select their values in this order.
  const columns = 'id, accountType, deleted, updatedAt, pushAvailable, city, name, firstName, email, parentCompanyId'
  const statements = [
    `INSERT INTO Contact (${columns}) ${number(CLINICS)} SELECT printf('4%015d', i), 'company', 0, ${now}, 0,
      ${pick(CITIES, 1)}, 'Clinic ' || i, NULL, NULL, NULL FROM number`,
    `INSERT INTO Contact (${columns}) ${number(count)} SELECT ${person}, 'business_user', 0, ${now}, i % 2,
      ${pick(CITIES, 5)}, ${pick(LAST_NAMES, 7)} || '-' || i, ${pick(FIRST_NAMES, 5)}, 'person' || i || '@example.org',
      printf('4%015d', i % ${CLINICS}) FROM number`,
    `INSERT INTO Chat ${number(count)} SELECT ${person}, ${now} - i * 600000,
      json_object('type', 'Text', 'data', json_object('text', 'The finding of patient ' || i)) FROM number`,
    // Everybody has asked for communication once.
    `INSERT INTO Message (id, type, senderId, createdAt, savedAt, draft, read, caStage) ${number(count)}
      SELECT 'request-' || i, 'ComAccess', ${person}, ${now} - i * 600000, ${now}, 0, i % 20 > 0, 'Accepted' FROM number`,
    `INSERT INTO ContactBookMember ${number(count)} SELECT '${bookId}', ${person} FROM number`,
  ]
  return statements.map(statement => ({ statement }))
}
