import type { DragEvent } from 'react'
import { isGuestId } from 'src/core/accounts/user-id'
import type { ShortContact } from 'src/storage/records'

const CONTACT_TYPE = 'application/x-quorl-contact'

/** A finger scrolls the list and ticks; for it, the books are in the menu of a row. */
export const hasDraggingPointer = () => window.matchMedia?.('(pointer: fine)').matches ?? false

/** Takes a row of a list along, to a contact book. Guests and deleted accounts have no place there. */
export function startContactDrag(event: DragEvent<HTMLElement>, { id, deleted }: ShortContact) {
  const { dataTransfer, currentTarget, clientX, clientY } = event
  if (deleted || isGuestId(id)) return event.preventDefault()
  const { left, top } = currentTarget.getBoundingClientRect()
  dataTransfer.clearData() // a picture would bring itself along
  dataTransfer.setData(CONTACT_TYPE, id)
  dataTransfer.effectAllowed = 'copy'
  dataTransfer.setDragImage(currentTarget, clientX - left, clientY - top)
}

/** Lets a contact be dropped; anything else is none of a book's. */
export function acceptContact(event: DragEvent): boolean {
  if (!event.dataTransfer.types.includes(CONTACT_TYPE)) return false
  event.preventDefault()
  event.dataTransfer.dropEffect = 'copy'
  return true
}

export const readContactId = ({ dataTransfer }: DragEvent) => dataTransfer.getData(CONTACT_TYPE)
