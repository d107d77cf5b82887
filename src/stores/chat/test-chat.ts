import { observable, runInAction } from 'mobx'
import { MessageType } from 'src/core/records/message-enums'
import { ListType } from 'src/core/records/record-enums'
import type { SQLitePlugin } from 'src/storage/engine/plugin'
import type { FileRecord, MessageReceiverRecord, MessageRecord, ShortContact } from 'src/storage/records'
import { vi } from 'vitest'
import { ANNA, startContacts } from '../contacts/test-contacts'
import { JobGroups } from '../jobs/job-rules'
import type { SessionStore } from '../session/session-store'
import type { Choice } from '../selection/meant-people'
import { ChatStore } from './chat-store'

/** The user of the test session. */
export const OWN_ID = '1'

/** A chat store over a real database. What else it asks of its session stands still or is noted. */
export async function startChat(sqlite: SQLitePlugin) {
  const { session, db } = await startContacts(sqlite)
  const selection = observable(
    {
      oSingleMode: true,
      cContacts: [{ id: ANNA }] as Pick<ShortContact, 'id'>[],
      // The first person is the one whose chat is open, the others are added: for a, b and c,
      // `ids` holds all three and `added` holds b and c.
      get cChoice(): Choice {
        const ids = this.cContacts.map(({ id }) => id)
        return { ids: new Set(ids), added: new Set(ids.slice(1)) }
      },
    },
    undefined,
    { deep: false },
  )
  const calls = {
    setupLists: vi.fn(),
    activateContactMode: vi.fn(async () => undefined),
    activateSelfMode: vi.fn(),
    activateBlankMode: vi.fn(),
    updateContact: vi.fn(),
  }
  const communicationStore = {
    cUnsentQmails: [],
    deletion: { isLinkedAwaited: async () => false },
    // The database is written before the chat hears of it, so whatever the chat reads in answer is
    // already the new state. `chat` is declared further down, which works because this runs only
    // after `startChat` has made it.
    updateMessageRead: async (id: string, read: boolean) => {
      await db.Message.update.read(id, read)
      chat.handleUpdateMessageRead(id, read)
    },
    deleteMessage: vi.fn(async (id: string) => {
      await db.Message.delete([id])
      chat.handleDeleteMessages([id])
    }),
  }
  Object.assign(session, {
    selectionStore: Object.assign(selection, calls),
    jobsManagerStore: {
      connectionsManager: observable({ cSender: null }),
      registry: { whileBusy: (work: () => unknown) => work(), observeJobs: () => undefined },
      messageIndex: new JobGroups(),
      messageReceiverIndex: new JobGroups(),
      findUncopied: vi.fn((): string[] => []),
      ends: { deliverAnew: vi.fn() },
      pendingChannels: new Map(),
      executeWithChunks: vi.fn(),
    },
    panelsStore: observable({ oFullscreenPanel: null }),
    dashboardSearch: observable({
      oMultiselection: false,
      oPhraseRequests: 0,
      requestPhrase() {
        this.oPhraseRequests++
      },
    }),
    editorStore: { oEditor: null, _editorDicomStore: { cThumbMetadataPreviewFontSize: 0 } },
    communicationStore,
  })
  // No file has to lie on the disk: each one counts as present, but has no path.
  Object.assign(db.files, { isFileExist: async () => true, getFilePath: async () => undefined })
  const chat = new ChatStore(session._root, session as unknown as SessionStore)
  Object.assign(session, { chatStore: chat })

  return {
    chat,
    db,
    calls,
    communicationStore,
    session: session as unknown as SessionStore,
    /** Opens the chat with the first of these people and adds the others. */
    select: (...ids: string[]) => runInAction(() => void (selection.cContacts = ids.map(id => ({ id })))),

    /** Stores a message from or to Anna, and gives it back as it is stored. */
    async store(
      message: Partial<MessageRecord> & { id: string },
      receivers: Partial<MessageReceiverRecord>[] = [{ contactId: message.senderId ? OWN_ID : ANNA }],
      files: Partial<FileRecord>[] = [],
    ): Promise<MessageRecord> {
      // The fields given win over the defaults, as they are spread last. With `createdAt: 5`
      // alone, `savedAt` is 5 as well, so the message was stored without delay.
      const { id, createdAt = 1 } = message
      const record = { type: MessageType.Editor, createdAt, savedAt: createdAt, draft: false, read: true, ...message }
      await db.Message.create(
        [],
        record,
        receivers.map(receiver => ({ messageId: id, listType: ListType.To, ...receiver })),
        files.map(file => ({ messageId: id, name: 'file', size: 1, dir: 'day', ...file }) as FileRecord),
      )
      return record
    },

    /** In the order in which they are shown. */
    shownIds: () => chat.oResults?.messages.filter(({ oVisible }) => oVisible).map(({ data }) => data.id) ?? null,
  }
}

export type TestChat = Awaited<ReturnType<typeof startChat>>
