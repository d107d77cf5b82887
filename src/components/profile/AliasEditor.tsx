/*
 * Lets somebody give a contact a local name and picture. The outer component loads the contact and
 * saves changes, while the form holds the draft and compares it with what is stored. After a save
 * the contact is read again; its name and picture make up the key of the form, so changed values
 * mount a new form that starts from them.
 */
import { observer } from 'mobx-react-lite'
import { useEffect, useState } from 'react'
import type { ShortContact } from 'src/storage/records'
import { useSession } from '../contexts'
import { AvatarInput } from '../media/AvatarInput/AvatarInput'
import { ConfirmControls } from '../UI/ConfirmControls/ConfirmControls'
import { Form } from '../UI/Form/Form'
import { Input } from '../UI/Input/Input'
import { useTranslation } from '../UI/use-translation'
import { attempt } from '../attempt'
import styles from './Profile.module.css'

const PICTURE_SIZE = 64

/** The name and the picture that a person gives a contact. They stay on this device. */
export const AliasEditor = observer(function AliasEditor({ userId }: { userId: string }) {
  const { contactsStore } = useSession()
  const [contact, setContact] = useState<ShortContact | null>(null)
  useEffect(() => {
    // Set by the cleanup, so a late answer for an earlier userId can't replace the contact of the
    // present one.
    let isOver = false
    const load = async () => {
      const found = await contactsStore.getShortContact(userId)
      if (!isOver) setContact(found)
    }
    load().catch(() => undefined)
    return () => {
      isOver = true
    }
  }, [contactsStore, userId])

  const save = async (localName: string, localAvatar: string) => {
    await contactsStore.updateContactLocalData(userId, localName, localAvatar)
    // Read back, so the form starts from what the store kept and not from what was typed.
    setContact(await contactsStore.getShortContact(userId))
  }
  if (!contact) return null
  return <AliasForm key={`${contact.localName} ${contact.localAvatar}`} contact={contact} onSubmit={save} />
})

type Props = { contact: ShortContact; onSubmit: (name: string, avatar: string) => Promise<void> }

const AliasForm = observer(function AliasForm({ contact, onSubmit }: Props) {
  const t = useTranslation()
  // The defaults keep a contact without a local name or picture from counting as changed.
  const { localName = '', localAvatar = '', accountType, gender } = contact
  const [name, setName] = useState(localName)
  const [avatar, setAvatar] = useState(localAvatar)
  // The name is compared as it would be saved: Ann with a space after it is no change from Ann.
  const isChanged = name.trim() !== localName || avatar !== localAvatar
  return (
    <Form className={styles.alias} onSubmit={attempt(() => onSubmit(name.trim(), avatar))}>
      <AvatarInput
        name="aliasPicture"
        size={PICTURE_SIZE}
        value={avatar}
        accountType={accountType}
        gender={gender}
        onChange={setAvatar}
      />
      <Input name="aliasName" label={t('forms.labels.local_name')} value={name} onChange={setName} />
      {isChanged && (
        <ConfirmControls
          className={styles.answers}
          onCancel={() => {
            // With both drafts back at the stored values isChanged is false, and these buttons
            // disappear.
            setName(localName)
            setAvatar(localAvatar)
          }}
        />
      )}
    </Form>
  )
})
