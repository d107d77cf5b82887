/*
 * Draws one addressee of the selection as a user tag, whether a contact or a bare email address.
 * The participant is first brought into the shape of a contact, since the tag takes nothing else.
 * Removing and moving go to the selection store, and the tag keeps no state of its own. The copy
 * shown while dragging is the same tag without the menu.
 */
import { observer } from 'mobx-react-lite'
import { AccountType } from 'src/core/account-types'
import type { ShortContact } from 'src/storage/records'
import { LIST_TYPE_CONFIG, LIST_TYPES, type Participant, ParticipantType } from 'src/stores/selection/participants'
import { useSession } from '../contexts'
import { ActionButton } from '../UI/ActionButton/ActionButton'
import { PopupActions } from '../UI/PopupActions/PopupActions'
import { useTranslation } from '../UI/use-translation'
import { EMAIL_ID_PREFIX, UserTag } from '../UserTag/UserTag'

/**
 * An email has no contact record, so one is built: the address serves as the name and, behind the
 * prefix, as the id.
 */
const getTagData = (participant: Participant): ShortContact =>
  participant.type === ParticipantType.Contact
    ? participant.contact
    : {
        id: EMAIL_ID_PREFIX + participant.email,
        updatedAt: 0,
        accountType: AccountType.Private,
        name: participant.email,
      }

type Props = {
  participant: Participant
  /** A copy that follows the pointer. */
  isOverlay?: boolean
}

/** One addressee. Its menu moves it to another list, as dragging does. */
export const ParticipantTag = observer(function ParticipantTag({ participant, isOverlay }: Props) {
  const t = useTranslation()
  const { selectionStore, userSettingsStore } = useSession()
  // Both methods are called without their store, so they must not depend on `this` at the call.
  const { cOrderedParticipantsMap: lists, moveParticipant, removeParticipant } = selectionStore
  const tag = {
    userData: getTagData(participant),
    lastNameIsFirst: userSettingsStore.oLastNameIsFirst,
    showStatus: true,
    onRemoveClick: () => removeParticipant(participant.id),
  }
  // Stands below the hooks, which must run in the same order at every render.
  if (isOverlay) return <UserTag {...tag} />
  return (
    <PopupActions
      renderOpener={(isOpen, toggle) => (
        // Without the event: the press also makes the list around the tag the active one.
        <UserTag {...tag} blinkOnRender isOpen={isOpen} onOpen={() => toggle()} />
      )}
    >
      {close =>
        LIST_TYPES.map(type => (
          <ActionButton
            key={type}
            icon={LIST_TYPE_CONFIG[type].icon}
            activeIcon={type === participant.listType}
            onClick={() => {
              // Outside the test, so that choosing the present list still shuts the menu.
              close()
              // Behind those already there: a list of three gives position 4, an empty one 1.
              if (type !== participant.listType) moveParticipant(participant.id, type, lists[type].length + 1)
            }}
          >
            {t(LIST_TYPE_CONFIG[type].label)}
          </ActionButton>
        ))
      }
    </PopupActions>
  )
})
