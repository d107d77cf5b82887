/*
 * Lists the contact books as entries that can be ticked, and puts a contact into a book or takes
 * it out with a press. The tick isn't kept here: it follows the book's own members.
 */
import { observer } from 'mobx-react-lite'
import { ContactBookIcon } from '../ContactBookIcon/ContactBookIcon'
import { getBookName } from '../ContactBooksManager/book-name'
import { attempt } from '../../attempt'
import { useSession } from '../../contexts'
import { ActionButton } from '../../UI/ActionButton/ActionButton'
import { useTranslation } from '../../UI/use-translation'

/** The books that a contact stands in. */
export const ContactBooksActions = observer(function ContactBooksActions({ contactId }: { contactId: string }) {
  const t = useTranslation()
  const { cSortedContactBooks } = useSession().contactBooksManagerStore
  // The two methods are called without their store, so they must work detached from it. A busy
  // book can't be pressed.
  return cSortedContactBooks.map(({ oData, oMembers, oBusy, createMember, deleteMember }) => {
    const isMember = oMembers.has(contactId)
    // The direction is fixed at rendering: a ticked book removes the contact, an unticked one adds
    // it.
    const change = attempt(() => (isMember ? deleteMember(contactId) : createMember(contactId)))
    return (
      <ActionButton
        key={oData.id}
        icon={<ContactBookIcon icon={oData.icon} />}
        checked={isMember}
        disabled={oBusy}
        onClick={change}
      >
        {getBookName(oData.name, t)}
      </ActionButton>
    )
  })
})
