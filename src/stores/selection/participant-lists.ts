import { ListType } from 'src/core/records/record-enums'
import { LIST_TYPES, type Participant, type ParticipantsLists } from './participants'

export type Participants = ReadonlyMap<string, Participant>

/** What the drag kit tells while something moves: ids are participants or the names of lists. */
export type ParticipantDrag = {
  active: { id: string }
  over: { id: string } | null
  collisions: readonly { id: string }[] | null
}

/** Each list in its order. */
export function sortIntoLists(participants: Participants): Readonly<Record<ListType, readonly Participant[]>> {
  const all = [...participants.values()].sort((a, b) => a.order - b.order)
  const listOf = (listType: ListType) => all.filter(participant => participant.listType === listType)
  return {
    [ListType.To]: listOf(ListType.To),
    [ListType.Cc]: listOf(ListType.Cc),
    [ListType.Bcc]: listOf(ListType.Bcc),
  }
}

/** Who is named twice stands in the later list. */
export function buildParticipants(lists: ParticipantsLists): Map<string, Participant> {
  const entries = Object.entries(lists) as [ListType, NonNullable<ParticipantsLists[ListType]>][]
  return new Map(
    entries.flatMap(([listType, items]) =>
      items.map((item, i): [string, Participant] => [item.id, { ...item, listType, order: i + 1 }]),
    ),
  )
}

/** Every list ends numbered from 1 without gaps, with the moved participant at its new place. */
export function moveInLists(participants: Participants, id: string, target: ListType, order: number): Participants {
  const moved = participants.get(id)
  if (!moved) return participants
  const lists = sortIntoLists(participants)
  const result = new Map(participants)
  for (const listType of LIST_TYPES) {
    const list: Participant[] = lists[listType].filter(participant => participant.id !== id)
    if (listType === target) list.splice(Math.max(order - 1, 0), 0, { ...moved, listType })
    list.forEach((participant, i) => result.set(participant.id, { ...participant, order: i + 1 }))
  }
  return result
}

const asListType = (id: string) => LIST_TYPES.find(listType => listType === id)

/** The name of a list stands for itself. */
const findListTypeByDragId = (participants: Participants, id: string): ListType | undefined =>
  asListType(id) ?? participants.get(id)?.listType

const findListTypeByCollisionContainer = ({ collisions }: ParticipantDrag): ListType | undefined =>
  collisions?.map(({ id }) => asListType(id)).find(Boolean)

/** Where a participant goes that is dragged over another list; null while it stays. */
export function findDragTarget(participants: Participants, event: ParticipantDrag) {
  const { active, over } = event
  if (!over) return null
  const source = findListTypeByDragId(participants, active.id)
  const container = findListTypeByCollisionContainer(event)
  const listType = container ?? findListTypeByDragId(participants, over.id)
  if (!source || !listType || source === listType || (over.id !== listType && !container)) return null
  const list = sortIntoLists(participants)[listType]
  const hovered = list.findIndex(({ id }) => id === over.id)
  return { listType, order: (hovered < 0 ? list.length : hovered) + 1 }
}
