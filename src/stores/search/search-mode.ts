import type { ShortContact } from 'src/storage/records'
import type { SessionStore } from '../session/session-store'

export enum SearchScope {
  Chats = 'Chats',
  Folders = 'Folders',
  Contacts = 'Contacts',
  Directory = 'Directory',
  Company = 'Company',
}

export enum SearchModeType {
  AssignAdmin = 'AssignAdmin',
  AssignCompany = 'AssignCompany',
  AssignDepartment = 'AssignDepartment',
  DashboardUser = 'DashboardUser',
  DashboardGuest = 'DashboardGuest',
  CompanyAdmin = 'CompanyAdmin',
}

/** What is searched, and for whom. Without a session: on the sign-in screens. */
export type SearchMode = { type: SearchModeType; session?: SessionStore; company?: ShortContact }
