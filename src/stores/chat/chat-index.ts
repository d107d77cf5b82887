import type { MessageRegistration, MessageViewModel } from './message-view-model'

type Messages = Map<string, Set<MessageViewModel>>

const NONE: readonly MessageViewModel[] = []

function update(map: Messages, add: boolean, key: string, message: MessageViewModel) {
  const messages = map.get(key)
  if (add) map.set(key, (messages ?? new Set()).add(message))
  else if (messages?.delete(message) && !messages.size) map.delete(key)
}

/** Finds the shown messages that a piece of news is about, without looking at the others. */
export class ChatIndex {
  /** The same message may stand on the page and in a thread. */
  readonly messages: Messages = new Map()
  readonly callMessages: Messages = new Map()
  readonly filesHashes: Messages = new Map()
  /** Those that wait for a linked message to arrive, by its id. */
  readonly absentChildren: Messages = new Map()

  readonly registration: MessageRegistration = {
    message: (add, message) => {
      const { id, cCallId } = message.data
      update(this.messages, add, id, message)
      if (cCallId) update(this.callMessages, add, cCallId, message)
    },
    file: (add, hash, message) => update(this.filesHashes, add, hash, message),
    absentChild: (add, messageId, message) => update(this.absentChildren, add, messageId, message),
  }

  getMessages(id: string): readonly MessageViewModel[] {
    const messages = this.messages.get(id)
    return messages ? [...messages] : NONE // most of 100,000 that are read at once aren't shown
  }

  getFiles(hash: string) {
    return Array.from(this.filesHashes.get(hash) ?? []).flatMap(message => [...(message.hashIndex.get(hash) ?? [])])
  }
}
