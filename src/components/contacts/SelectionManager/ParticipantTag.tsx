import { observer } from 'mobx-react-lite'
import { type RefObject, useEffect, useRef } from 'react'
import type { ListType } from 'src/core/records/record-enums'
import { getAddressee, LIST_TYPE_CONFIG, LIST_TYPES, type Participant } from 'src/stores/selection/participants'
import { useSession } from '../../contexts'
import { ActionButton } from '../../UI/ActionButton/ActionButton'
import { PopupActions } from '../../UI/PopupActions/PopupActions'
import { useTranslation } from '../../UI/use-translation'
import { UserTag } from '../UserTag/UserTag'

type Props = {
  participant: Participant
  /** Whom a menu has just moved: in the other list the keyboard goes on from there. Without it: a copy to look at. */
  movedId?: RefObject<string | null>
}

/** One addressee. Its menu moves it to another list, as dragging does. */
export const ParticipantTag = observer(function ParticipantTag({ participant, movedId }: Props) {
  const t = useTranslation()
  const { selectionStore, userSettingsStore } = useSession()
  const { cOrderedParticipantsMap: lists, moveParticipant, removeParticipant } = selectionStore
  const opener = useRef<HTMLSpanElement>(null)
  useEffect(() => {
    if (!movedId || movedId.current !== participant.id) return
    movedId.current = null
    opener.current?.focus()
  }, [movedId, participant.id])

  const move = (type: ListType) => {
    if (!movedId || type === participant.listType) return
    movedId.current = participant.id
    moveParticipant(participant.id, type, lists[type].length + 1)
  }
  const tag = {
    userData: getAddressee(participant),
    lastNameIsFirst: userSettingsStore.oLastNameIsFirst,
    showStatus: true,
    onRemoveClick: () => removeParticipant(participant.id),
  }
  if (!movedId) return <UserTag {...tag} />
  return (
    <PopupActions
      renderOpener={(isOpen, toggle) => (
        // Without the event: the press also makes the list around the tag the active one.
        <UserTag {...tag} blinkOnRender openerRef={opener} isOpen={isOpen} onOpen={() => toggle()} />
      )}
    >
      {() =>
        LIST_TYPES.map(type => (
          <ActionButton
            key={type}
            icon={LIST_TYPE_CONFIG[type].icon}
            activeIcon={type === participant.listType}
            onClick={() => move(type)}
          >
            {t(LIST_TYPE_CONFIG[type].label)}
          </ActionButton>
        ))
      }
    </PopupActions>
  )
})
