/*
 * Keeps the menu of a message as one ordered table and filters it by the facts of that message.
 * The filter keeps the table's order, so the place of an entry here is its place on the screen.
 * MessageActions draws the result and calls run.
 */
import type { IconName } from 'src/components/UI/Icon/Icon'
import type { TextKey } from 'src/core/language/i18n'
import { MessageType } from 'src/core/records/message-enums'
import type { MessageViewModel } from 'src/stores/chat/message-view-model'

/**
 * The rules for showing and disabling read these four fields; run gets the whole message.
 */
type Facts = Pick<MessageViewModel, 'data' | 'isOutgoing' | 'cReceiversCount' | 'oRead'>

type Action = {
  text: TextKey
  icon: IconName
  /** Stands beside the menu too. */
  isQuick?: boolean
  /** For calls and requests too. */
  isForAll?: boolean
  /**
   * Comes on top of the check of the type, so it can hide an entry but can't bring one to a call.
   */
  isShown?: (facts: Facts) => boolean
  /** Without it there is nothing to do yet. */
  run?: (message: MessageViewModel, print: () => Promise<void>) => unknown
  /**
   * Unlike with isShown, the entry keeps its place in the menu and is greyed out.
   */
  isDisabled?: (facts: Facts) => boolean
  /** Ends a group. */
  isLast?: boolean
}

/**
 * A separator belongs to its entry and goes when the entry is filtered out: the two entries left
 * for a call have none between them.
 */
const MESSAGE_ACTIONS: readonly Action[] = [
  { text: 'buttons.message_reply', icon: 'reply', isQuick: true, run: message => message.reply() },
  {
    text: 'buttons.message_reply_all',
    icon: 'replyAll',
    isQuick: true,
    // A received message with 2 receivers has it, one with 1 receiver doesn't, and a sent one
    // never does.
    isShown: ({ isOutgoing, cReceiversCount }) => !isOutgoing && cReceiversCount > 1,
    run: message => message.replyAll(),
  },
  { text: 'buttons.message_forward', icon: 'forward', isQuick: true, run: message => message.forward(), isLast: true },
  { text: 'buttons.message_flag', icon: 'flag' },
  {
    text: 'buttons.mark_as_unread',
    icon: 'mailTo',
    isShown: ({ data }) => Boolean(data.senderId),
    // What is still unread can't be marked as unread again.
    isDisabled: ({ oRead }) => !oRead,
    run: message => message.unreadMessage(),
  },
  { text: 'buttons.message_assign_folder', icon: 'browseFiles', isLast: true },
  { text: 'buttons.print', icon: 'print', run: (_, print) => print() },
  { text: 'buttons.message_save', icon: 'save' },
  {
    text: 'buttons.message_select_participants',
    icon: 'selectAllParticpants',
    isForAll: true,
    run: message => message.selectParticipants(),
  },
  { text: 'buttons.message_delete', icon: 'trashcan', isForAll: true, run: message => message.requestDeletion() },
]

export const listActions = (facts: Facts): Action[] =>
  MESSAGE_ACTIONS.filter(
    ({ isForAll, isShown }) => (isForAll || facts.data.type === MessageType.Editor) && (!isShown || isShown(facts)),
  )
