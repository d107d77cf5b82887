import { BaseStore } from 'src/core/base-store'
import type { ListType } from 'src/core/record-enums'
import type { ShortContact } from 'src/storage/records'
import type { RootStore } from '../root-store'
import type { SessionStore } from '../session/session-store'
import type { Participant, ParticipantsLists } from './participants'

/** What the drag kit tells while something moves: ids are participants or the names of lists. */
export type ParticipantDrag = {
  active: { id: string }
  over: { id: string } | null
  collisions: readonly { id: string }[] | null
}

export declare class SelectionStore extends BaseStore {
  oActiveListType: ListType
  oSingleMode: boolean
  oSelfMode: boolean
  oParticipants: ReadonlyMap<string, Participant>
  oShowCreateEmail: Readonly<Record<ListType, boolean>>
  oShowAllParticipants: boolean
  oActiveGuestContactOnline: boolean | null
  readonly cContacts: readonly ShortContact[]
  readonly cContactsCount: number
  readonly cHasInvitee: boolean
  readonly cHasServiceContacts: boolean
  readonly cEmailsCount: number
  readonly cParticipantsCount: number
  readonly cActiveListParticipantsIds: readonly string[]
  readonly cOrderedParticipantsMap: Readonly<Record<ListType, readonly Participant[]>>
  readonly cOrderedParticipantsIdsMap: Readonly<Record<ListType, readonly string[]>>
  readonly cIsMaxEmailsReached: boolean
  readonly cActiveContact: ShortContact | null
  constructor(root: RootStore, session: SessionStore)
  setActiveListType(value: ListType): void
  setSingleMode(value: boolean): void
  setSelfMode(value: boolean): void
  setParticipants(value: ReadonlyMap<string, Participant>): void
  setShowAllParticipants(value: boolean): void
  activateContactMode(contact: ShortContact, invitee?: boolean): Promise<void>
  activateSelfMode(): void
  activateBlankMode(): void
  toggleContactParticipant(contact: ShortContact): Promise<void>
  setupLists(lists: ParticipantsLists): void
  setupContacts(contacts: readonly ShortContact[]): void
  addContactParticipants(
    contacts: readonly ShortContact[],
    listType: ListType,
    self: boolean,
    single: boolean,
  ): Promise<void>
  addEmailParticipant(listType: ListType, email: string): void
  removeParticipant(id: string): void
  openAllParticipants(): void
  closeAllParticipants(): void
  openCreateEmail(listType: ListType): void
  closeCreateEmail(listType: ListType): void
  addSelectedListType(listType: ListType): void
  removeSelectedListType(listType: ListType): void
  toggleSelectedListType(listType: ListType): void
  handleDragOver(event: ParticipantDrag): void
  handleDragEnd(draggedId: string, hoveredId: string): void
  moveParticipant(participantId: string, listType: ListType, newOrder: number): void
}
