import { useContext, useEffect, useState } from 'react'
import type { ShortContact } from 'src/storage/records'
import { SessionContext } from '../contexts'

type Pictures = Pick<ShortContact, 'id' | 'avatar' | 'localAvatar'>

/** The contact with its pictures, which those of long lists lack: they are read once somebody sees them. */
export function usePictured(contact: ShortContact): ShortContact {
  const contactsStore = useContext(SessionContext)?.contactsStore
  const [pictures, setPictures] = useState<Pictures | null>(null)
  const { id, hasStoredPictures } = contact
  useEffect(() => {
    if (!hasStoredPictures || !contactsStore) return undefined
    let isShown = true
    contactsStore.readPictures(id).then(
      read => isShown && setPictures({ id, ...read }),
      () => undefined, // the sign stays that stands for the person
    )
    return () => {
      isShown = false
    }
    // Each contact that comes anew may have a new picture.
  }, [contact, id, hasStoredPictures, contactsStore])
  return hasStoredPictures && pictures?.id === id ? { ...contact, ...pictures } : contact
}
