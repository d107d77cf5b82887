import { Contact, getContactFromFullContact } from './contact'
import { getGeneralSettings } from './general-settings'
import { getAdaptedDevice, getContact, getFullContact, getGuestContact, getSearchedContact } from './rest'
import { Chat, ContactBook, DicomMetadataTable, File, JobTable, Message, MessageReceiver } from './tables'

export {
  GENERAL_SETTINGS_DEFAULTS,
  type GeneralSettings,
  type GeneralSettingsDocument,
  type UserFields,
} from './general-settings'

/** Records change their shape here and nowhere else: between the back end, the app and the tables. */
export const Adapters = {
  Rest: { getGeneralSettings, getContact, getFullContact, getGuestContact, getSearchedContact, getAdaptedDevice },
  Common: { getContactFromFullContact },
  SQLite: {
    Contact,
    ContactBook,
    File,
    DicomMetadata: DicomMetadataTable,
    Chat,
    Message,
    MessageReceiver,
    Job: JobTable,
  },
}
