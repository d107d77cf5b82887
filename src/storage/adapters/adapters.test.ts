/*
 * Checks how records change shape on their way from the back end into the app and through table
 * rows. Accounts, search results, devices and settings go one way through Rest, while image series
 * and jobs go into a row and back. Most cases turn on values that are easily lost or wrongly kept:
 * null, 0, an empty text, unknown codes and members of another kind of record.
 */
import { describe, expect, it } from 'vitest'
import { AccountType } from 'src/core/accounts/account-types'
import { BrowserName, DeviceKind, DeviceType, NotificationStatus, OsName } from 'src/core/device/device-facts'
import { JobType } from 'src/core/records/job-enums'
import type { RemoteDevice, RemoteUser, SearchedUser } from 'src/core/records/remote-records'
import type { DicomMetadata, Job } from '../records'
import { Adapters, GENERAL_SETTINGS_DEFAULTS } from '.'
import { DicomMetadataTable } from './tables'

const { Rest, Common, SQLite } = Adapters

/**
 * The back end wraps most attributes of an account in an object with a value.
 */
const of = <T>(value: T) => ({ value })
/**
 * The adapters stamp contacts with the current time, so just the type can be compared.
 */
const updatedAt = expect.any(Number)

describe('an account from the back end', () => {
  const account: RemoteUser = {
    id: '1',
    type: AccountType.Private,
    attributes: {
      name: of('Doe'),
      first_name: of(null),
      country: of('DE'),
      economy_sector_1: of({ id: 12, name: 'Health' }),
      spoken_languages: of('de,en'),
      keywords: of(''),
      participation_requests: 3,
    },
  }
  // There is no firstName, since its null is dropped; toStrictEqual would notice even a member
  // that is undefined.
  const short = {
    id: '1',
    updatedAt,
    accountType: AccountType.Private,
    name: 'Doe',
    countryName: 'Germany (Deutschland)',
  }

  it('becomes a short contact', () => {
    expect(Rest.getContact(account)).toStrictEqual(short)
    expect(Rest.getContact(account, true).statuses).toEqual({ participationRequestsCount: 3 })
  })

  // The empty keywords become an empty list and the missing region an empty name. Both stay,
  // because just null and undefined are dropped. The sector's id 12 turns into a text.
  it('becomes a full contact, which can be cut to a short one', () => {
    const full = Rest.getFullContact(account)
    expect(full).toStrictEqual({
      ...short,
      country: 'DE',
      regionName: '',
      economySector1: '12',
      economySector1Name: 'Health',
      spokenLanguages: ['DE', 'EN'],
      keywords: [],
    })
    expect(Common.getContactFromFullContact(full)).toStrictEqual(short)
    // An empty text of languages must not become a list with one empty entry; the member is left
    // out instead.
    const silent = { ...account, attributes: { spoken_languages: of('') } }
    expect(Rest.getFullContact(silent)).not.toHaveProperty('spokenLanguages')
  })
})

// In the first row the id of 20 digits makes a guest of what is given as a company, and the empty
// name gives way to guest_name. In the second the unknown country XX leaves no countryName behind.
it.each<[Partial<SearchedUser>, object]>([
  [
    { quorl_id: '1'.repeat(20), name: '', guest_name: 'Guest' },
    { accountType: AccountType.Guest, name: 'Guest' },
  ],
  [
    { quorl_id: '1', name: 'Clinic', country_code: 'XX' },
    { accountType: AccountType.Company, name: 'Clinic' },
  ],
])('reads the search result %o', (row, expected) => {
  const found = Rest.getSearchedContact({ account_type: AccountType.Company, ...row } as SearchedUser)
  expect(found).toStrictEqual({ id: row.quorl_id, updatedAt, ...expected })
})

/**
 * The codes are numbers as the back end sends them; the cases below change one at a time.
 */
const DEVICE: RemoteDevice = {
  device_id: 'd',
  name: 'Phone',
  notification_status: 10,
  country: '',
  city: '',
  kind: 3,
  device_type: 2,
  browser_name: null,
  last_online_check: 1,
  is_sync_enabled: true,
  is_blocked: false,
  os: 5,
}

// Browser code 2 makes the device a web one although device_type is still 2. A missing type and
// the unknown type 9 both end as Normal.
it.each([
  [{}, { type: DeviceType.UserAssignedFavorite, kind: DeviceKind.Mobile, os: OsName.Ios, browserName: null }],
  [{ browser_name: 2 }, { type: DeviceType.Web, browserName: BrowserName.Firefox }],
  [{ device_type: null }, { type: DeviceType.Normal }],
  [{ device_type: 9 }, { type: DeviceType.Normal, notificationStatus: NotificationStatus.AutoEnabled }],
])('reads a device with %o', (changes, expected) =>
  expect(Rest.getAdaptedDevice({ ...DEVICE, ...changes })).toMatchObject(expected),
)

// A birth date of 0 is a real date, so a column that takes 0 for no value would lose it.
it('who was born on the first of January 1970 stays so', () => {
  const series = { patientBirthDate: 0, studyDate: 0, seriesDate: 0, modality: 'CT', sopClassId: '1' } as DicomMetadata
  const { patientBirthDate, studyDate, seriesDate } = DicomMetadataTable.rowToObject(
    DicomMetadataTable.objectToRow('file', series),
  )
  expect([patientBirthDate, studyDate, seriesDate]).toEqual([0, 0, 0])
})

it('takes the default for every general setting that says nothing', () => {
  const fields = { name: { private: true } }
  // The 0 and the empty text give way to their defaults, while 50 comes through as qmailSize.
  const general_settings = { max_login_attempts: 0, qmail_size_paid: 50, email_size_paid: '' }
  // The null under company_fields must leave no entry in usersFields.
  const attributes = { general_settings, private_user_fields: fields, company_fields: null }
  expect(Rest.getGeneralSettings({ version: 7, data: { id: '3', attributes } })).toEqual({
    ...GENERAL_SETTINGS_DEFAULTS,
    id: '3',
    version: 7,
    usersFields: { private_user: fields },
    qmailSize: 50,
  })
})

it.each<Job>([
  { id: '1', type: JobType.DeliverQmailToExternalUser, createdAt: 1, priority: 2, messageId: 'm', receiverId: 'r' },
  {
    id: '2',
    type: JobType.SyncQmailToInternalDevice,
    createdAt: 1,
    priority: null,
    messageId: 'm',
    senderId: 's',
    deviceId: 'd',
  },
  {
    id: '3',
    type: JobType.SyncQmailStatusesToInternalDevice,
    createdAt: 1,
    priority: null,
    messageId: 'm',
    deviceId: 'd',
    isUrgent: true,
  },
  { id: '4', type: JobType.SyncContactBooksToInternalDevice, createdAt: 1, priority: 9, sentPush: true, deviceId: 'd' },
  { id: '5', type: JobType.SyncComAccessStatus, createdAt: 1, priority: null, contactId: 'c', deviceId: 'd' },
])('stores a job $type with what belongs to it', job => {
  // The job's own members overwrite the foreign ones. For job 1, messageId and receiverId end as m
  // and r, while senderId and contactId stay x and must not come back from the row.
  const foreign = { messageId: 'x', receiverId: 'x', senderId: 'x', contactId: 'x' }
  const row = SQLite.Job.objectToRow({ ...foreign, ...job })
  // Strict equality also demands that a priority of null comes back as null and isn't dropped.
  expect(SQLite.Job.rowToObject(row)).toStrictEqual(job)
})
