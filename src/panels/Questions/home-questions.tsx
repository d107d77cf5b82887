/*
 * Holds the questions about deleting the history of a chat, deleting a contact book and syncing
 * the books. A row looks its request up in a store and stays silent without one. The two delete
 * rows hand the store's own methods on as answers, so it is up to the store to end the question.
 */
import { getBookName } from 'src/components/contacts/ContactBooksManager/book-name'
import { SyncContactBooksModal } from 'src/components/contacts/ContactBooksManager/SyncContactBooksModal/SyncContactBooksModal'
import { PanelId } from 'src/core/base/panel-id'
import type { QuestionRow } from './question'

export const HOME_QUESTIONS: readonly QuestionRow[] = [
  {
    // The menu of a chat asks too, where the contacts may be out of sight.
    name: 'deleteHistory',
    over: [PanelId.Home, PanelId.Dialog],
    ask({ communicationStore, jobsManagerStore }, t) {
      const authorId = communicationStore.oDeleteChatHistoryModal
      if (!authorId) return null
      // The warning names the devices findUncopied reports for this author. With none the joined
      // text is empty, hence falsy, and the paragraph is left out.
      const devices = jobsManagerStore.findUncopied({ authorId }).join(', ')
      return {
        warning: true,
        title: t('headers.dialogs.delete_history'),
        description: t('content.descriptions.delete_history'),
        beforeContent: devices && <p>{t('content.descriptions.delete_before_copied', { devices })}</p>,
        onCancel: communicationStore.cancelDeleteChatHistory,
        onConfirm: communicationStore.confirmDeleteChatHistory,
      }
    },
  },
  {
    name: 'deleteContactBook',
    over: PanelId.Home,
    ask({ contactBooksManagerStore: books }, t) {
      // An id without an entry in oContactBooks asks nothing, so the question also goes when the
      // book itself does.
      const book = books.oContactBooks.get(books.oDeleteContactBookId ?? '')
      return (
        book && {
          warning: true,
          description: t('content.labels.answer_delete_contact_book', { name: getBookName(book.oData.name, t) }),
          onCancel: books.cancelDelete,
          onConfirm: books.confirmDelete,
        }
      )
    },
  },
  {
    name: 'syncContactBooks',
    over: PanelId.Home,
    ask: ({ contactBooksManagerStore }) => contactBooksManagerStore.oShowSyncModal && <SyncContactBooksModal />,
  },
]
