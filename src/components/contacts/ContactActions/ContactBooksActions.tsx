import { observer } from 'mobx-react-lite'
import { ContactBookIcon } from '../ContactBookIcon/ContactBookIcon'
import { getBookName } from '../ContactBooksManager/book-name'
import { useSession } from '../../contexts'
import { Checkbox } from '../../UI/Checkbox/Checkbox'
import { useTranslation } from '../../UI/use-translation'

/** The books that a contact stands in. */
export const ContactBooksActions = observer(function ContactBooksActions({ contactId }: { contactId: string }) {
  const t = useTranslation()
  const { cSortedContactBooks } = useSession().contactBooksManagerStore
  return cSortedContactBooks.map(({ oData, oMembers, oBusy, createMember, deleteMember }) => {
    const isMember = oMembers.has(contactId)
    const change = () => {
      const work = isMember ? deleteMember(contactId) : createMember(contactId)
      work.catch(error => console.error(`The book ${oData.id} was not changed`, error))
    }
    return (
      <Checkbox
        key={oData.id}
        name={oData.id}
        labelFirst
        label={getBookName(oData.name, t)}
        leftContent={<ContactBookIcon icon={oData.icon} />}
        value={isMember}
        disabled={oBusy}
        onChange={change}
      />
    )
  })
})
