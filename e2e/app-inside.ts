import { createHash } from 'node:crypto'
import type { JSHandle, Locator, Page } from 'playwright-core'
import type { TextSize } from 'src/core/theme/appearance'
import type { Language } from 'src/core/language/languages'
import type { AttachmentType, ThumbKind } from 'src/core/media/file-types'
import type { PanelId } from 'src/core/base/panel-id'
import type { Modality } from 'src/core/viewer/dicom-kinds'
import type { TileName } from 'src/core/viewer/viewer-sources'
import type { SessionStore } from 'src/stores/session/session-store'
import type { ViewerCsDicom } from 'src/stores/viewer/images/viewer-cs-dicom'
import type { DicomMetadata } from 'src/storage/records'
import type { SQLStatement } from 'src/storage/sql-connection'

/**
 * The only way from a browser test to the app's state: for what nobody sees on the page, and what nobody could bring
 * about there in a test's time.
 */

const getSession = (page: Page): Promise<JSHandle<SessionStore>> =>
  page.evaluateHandle(() => root!.sessionsStore.cActiveSession!)

// Sessions

/** A new version has come by itself, and waits until nobody here loses anything. */
export const waitForUpdate = (page: Page) =>
  page.waitForFunction(() => (root!.updatesStore as unknown as { stopWaiting?: () => void }).stopWaiting)

/** Signs somebody in as the form does once its captcha is solved. */
export async function signIn(page: Page, username: string, password: string, captchaToken: string) {
  await page.waitForFunction(() => globalThis.root?.oAuthStore)
  await page.evaluate(
    async ([username, password, captchaToken]) => {
      root!.rtcWarmUp = true // costs as much as a first connection, which few tests make
      const { loginStore } = root!.oAuthStore!
      loginStore._anonRlStore.setRlToken(captchaToken)
      await loginStore.loginUser(username, password)
    },
    [username, password, captchaToken] as const,
  )
}

/** Who is signed in on a page, the active one first. */
export const readUsers = (page: Page) =>
  page.evaluate(() => {
    const { oSessions, oActiveSessionId } = root!.sessionsStore
    return [...oSessions.keys()].sort((a, b) => Number(b === oActiveSessionId) - Number(a === oActiveSessionId))
  })

export const readToken = async (page: Page) => (await getSession(page)).evaluate(session => session.oToken)

/** What the back end keeps of the active user. */
export const readProfile = async (page: Page): Promise<Record<string, unknown>> =>
  (await getSession(page)).evaluate(({ oUserRemoteData }) =>
    Object.fromEntries(
      Object.entries(oUserRemoteData!.attributes).map(([name, attribute]) => [
        name,
        (attribute as { value?: unknown } | undefined)?.value,
      ]),
    ),
  )

/** The back end knows this device for as many sessions, and messages can reach it. */
export const waitUntilOnline = (page: Page, count = 1) =>
  page.waitForFunction(count => {
    const sessions = [...(globalThis.root?.sessionsStore?.oSessions.values() ?? [])]
    return sessions.length === count && sessions.every(session => session.oRegisteredToSocket)
  }, count)

/** Whom the next start of an installed app signs in. */
export const readSavedLogins = (page: Page) =>
  page.evaluate(async () => Object.keys((await root!.publicDb.Setting.read.single('Haystacks')) ?? {}))

/** What the last run has left is cleared away or taken up again. */
export const waitUntilTidied = (page: Page) =>
  page.waitForFunction(() => globalThis.root?.sessionsStore?.cActiveSession?.communicationStore.oIsInitialized)

/** A lost connection is tried again at once, not after some seconds. Answers what ends that. */
export async function hurryReconnection(page: Page) {
  const usual = await page.evaluateHandle(() => {
    const usual = { pickReconnectionPeriod: Reflect.get(root!.socketApi, 'pickReconnectionPeriod') as unknown }
    Object.assign(root!.socketApi, { pickReconnectionPeriod: () => 100 })
    return usual
  })
  return () => usual.evaluate(usual => void Object.assign(root!.socketApi, usual))
}

/** Opens the form for one more account. */
export const openSignIn = (page: Page) => page.evaluate(() => root!.openAuth())

export const isRunning = (page: Page) => page.evaluate(() => !!globalThis.root?.sessionsStore)

export const activate = (page: Page, userId: string) =>
  page.evaluate(id => root!.sessionsStore.setActiveSessionId(id), userId)

export const signOut = (page: Page, userId: string) =>
  page.evaluate(id => root!.sessionsStore.removeSession(id), userId)

/** As the menu does. */
export const signOutAll = (page: Page) =>
  page.evaluate(async () => {
    root!.notificationsStore.setErrors(new Map())
    await root!.sessionsStore.removeAllSessions()
    root!.sessionsStore.setActiveSessionId(null) // of whoever was the last one
  })

/** Of a link that somebody has followed nothing is left, nor of a form that it opened. */
export const forgetLink = (page: Page) =>
  page.evaluate(() => {
    const { oUrlParserManagerStore } = root!
    if (oUrlParserManagerStore.url === location.href) return
    oUrlParserManagerStore.restart(location.href)
    root!.openAuth()
  })

/** While the back end is away, a page that isn't in use neither looks for it nor reports that. */
export const keepOffline = (page: Page, isOffline: boolean) =>
  page.evaluate(isOffline => {
    const { incrementRequestOffline, decrementRequestOffline, handleNetworkBack } = root!.socketApi
    if (isOffline) return incrementRequestOffline()
    decrementRequestOffline()
    handleNetworkBack() // forgets how often it has looked for the back end meanwhile
  }, isOffline)

/** Answers what the session of `own` has heard so far of somebody's coming and going. */
export async function watchStatus(page: Page, own: string, other: string) {
  const heard = await page.evaluateHandle(
    ([own, other]) => {
      const heard: boolean[] = []
      const { usersStatusesStore } = root!.sessionsStore.oSessions.get(own)!
      usersStatusesStore.subscribe(other, (_id, status: boolean) => heard.push(status))
      return heard
    },
    [own, other],
  )
  return () => heard.jsonValue()
}

// Devices and settings

/** The device asks to get copies from the user's other ones; a mailed code confirms it. */
export const askForCopies = async (page: Page) =>
  (await getSession(page)).evaluate(({ devicesStore }) => {
    const { deviceId } = devicesStore!.cCurrentDevice!
    devicesStore!.updateDeviceAction({ type: 'SyncConfirm' as never, deviceId })
  })

export const confirmDeviceAction = async (page: Page, code: string) =>
  (await getSession(page)).evaluate(({ devicesStore }, code) => devicesStore!.confirmDeviceAction(code), code)

export const readFavoriteDevices = async (page: Page) =>
  (await getSession(page)).evaluate(({ devicesStore }) =>
    [...devicesStore!.oDevices.values()].filter(({ type }) => /Favorite/.test(type)).map(({ name }) => name),
  )

/** What the next start finds: how many saved logins, who was active last, and that person's settings. */
export const readStored = (page: Page) =>
  page.evaluate(async () => {
    const { publicDb, sessionsStore } = root!
    const logins = (await publicDb.Setting.read.single('Haystacks')) as object
    const settings = await sessionsStore.cActiveSession!.db.Setting.read.all()
    return {
      logins: Object.keys(logins).length,
      lastUser: await publicDb.Setting.read.single('PublicLastActiveUser'),
      panels: settings.get('UserPanelsState') as Record<string, number> | undefined,
    }
  })

/** Writes a setting and a file, and answers what can be read of them. */
export const checkStorage = async (page: Page) =>
  (await getSession(page)).evaluate(async ({ db }) => {
    await db.Setting.createUpdate('DarkTheme', true)
    const error = await db.files.writeFile('2026-12-31', 'hash', new Blob(['text']))
    const url = await db.files.getFileUrl('2026-12-31', 'hash')
    return [(await db.Setting.read.all()).get('DarkTheme'), error, await (await fetch(url!)).text()]
  })

export const readLook = (page: Page) =>
  page.evaluate(() => ({ ...root!.settingsStore.cColorTheme, dark: root!.settingsStore.cDarkTheme }))

const waitForTheme = (page: Page, dark: boolean) =>
  page.locator(dark ? 'body.darkTheme' : 'body:not(.darkTheme)').waitFor({ state: 'attached' })

/** Changes how the user sees the app, as the settings pages do. */
export async function setLook(
  page: Page,
  look: { language?: `${Language}`; textSize?: `${TextSize}`; dark?: boolean },
) {
  const session = await getSession(page)
  await session.evaluate(({ userSettingsStore }, { language, textSize, dark }) => {
    if (language) userSettingsStore.updateInterfaceLanguage(language as Language)
    if (textSize) userSettingsStore.setInterfaceTextSize(textSize as TextSize)
    if (dark !== undefined) userSettingsStore.setDarkTheme(dark)
  }, look)
  if (look.dark !== undefined) await waitForTheme(page, look.dark)
}

/** Where nobody is signed in. */
export async function setPublicDark(page: Page, dark: boolean) {
  await page.evaluate(dark => root!.settingsStore.setPublicDarkTheme(dark), dark)
  await waitForTheme(page, dark)
}

/** After so long a look at it, a message counts as read; 0 turns that off. */
export const setReadingTime = async (page: Page, ms: number) =>
  (await getSession(page)).evaluate(({ userSettingsStore }, ms) => userSettingsStore.setAutoreadMessagePeriod(ms), ms)

/** The first medical image of a session comes with a notice. */
export const showNotDiagnosticNotice = async (page: Page, isShown: boolean) =>
  (await getSession(page)).evaluate(
    ({ userSettingsStore }, isShown) => userSettingsStore.setViewerShowNotDiagnosticMsg(isShown),
    isShown,
  )

/** No pictures for files unless somebody asks for them. */
export const turnThumbnailsOff = async (page: Page) =>
  (await getSession(page)).evaluate(({ userSettingsStore }) => userSettingsStore.setGenerateThumb(false))

/** By itself the viewer takes the whole window. */
export const openViewerBesideChat = async (page: Page) =>
  (await getSession(page)).evaluate(({ userSettingsStore }) => userSettingsStore.setViewerOpenFullscreen(false))

// Notices that the back end sends at times of its own

export const bringNews = async (page: Page) =>
  (await getSession(page)).evaluate(session => session.setNewsPrompt({ url: location.origin, version: 7 }))

/** Answers how to bring the former one back. */
export async function renewPrivacyPolicy(page: Page) {
  const before = await page.evaluateHandle(() => {
    const { oTermsAndPolicies, setTermsAndPolicies } = root!.settingsStore
    const { en } = oTermsAndPolicies
    setTermsAndPolicies({ ...oTermsAndPolicies, en: { ...en!, policy: { ...en!.policy, id: '9000' } } })
    return oTermsAndPolicies
  })
  return () => page.evaluate(before => root!.settingsStore.setTermsAndPolicies(before), before)
}

export const reportError = (page: Page, panel: `${PanelId}`, message: string) =>
  page.evaluate(([panel, message]) => root!.notificationsStore.addError({ message, panel: panel as PanelId }), [
    panel,
    message,
  ] as const)

/** One that stays until it is closed. */
export const showNotice = (page: Page, message: string) =>
  page.evaluate(message => root!.notificationsStore.addError({ message, flash: true, warning: true }), message)

// People and their chats

export const readAddressees = async (page: Page) =>
  (await getSession(page)).evaluate(({ selectionStore: { oSingleMode, cOrderedParticipantsMap: lists } }) => {
    const name = (one: (typeof lists)['to'][number]) => ('contact' in one ? one.contact.name : one.email)
    const [to, cc, bcc] = [lists.to, lists.cc, lists.bcc].map(people => people.map(name).join(' '))
    return { isSingle: oSingleMode, to, cc, bcc }
  })

export const openChat = async (page: Page, contactId: string) =>
  (await getSession(page)).evaluate(async ({ contactsStore, selectionStore }, id) => {
    await selectionStore.activateContactMode(await contactsStore.getShortContact(id))
  }, contactId)

/** One person and as many mail addresses as a message may have. */
export const addressMany = async (page: Page, contactId: string) =>
  (await getSession(page)).evaluate(async ({ contactsStore, selectionStore }, id) => {
    selectionStore.setupContacts([await contactsStore.getShortContact(id)])
    for (let i = 0; i < 10; i++) selectionStore.addEmailParticipant('cc' as never, `patient${i}@example.org`)
  }, contactId)

/** As a press on an address in a message does. */
export const openLink = async (page: Page, url: string) =>
  (await getSession(page)).evaluate((session, url) => session.openExternalUrl(url), url)

/** Brings a link of the app to the page, as a second tab does that was opened with it. */
export const followLink = (page: Page, path: string) =>
  page.evaluate(path => {
    const channel = new BroadcastChannel('QUORL_INVITE_LINK')
    channel.postMessage(new URL(path, location.origin).href)
    channel.close()
  }, path)

/** Gives somebody a name that only this user sees, and makes a contact book. */
export const nameContact = async (page: Page, contactId: string, name: string, book: string) =>
  (await getSession(page)).evaluate(
    async ({ contactsStore, contactBooksManagerStore }, [id, name, book]) => {
      await contactsStore.updateContactLocalData(id, name, '')
      await contactBooksManagerStore.create(1, book)
    },
    [contactId, name, book] as const,
  )

/** Deletes the newest message of a chat, or the whole chat. */
export const deleteMessages = async (page: Page, partnerId: string, all: boolean) =>
  (await getSession(page)).evaluate(
    async ({ communicationStore, db, userId }, { partnerId, all }) => {
      if (all) {
        communicationStore.setDeleteChatHistoryModal(partnerId)
        return communicationStore.confirmDeleteChatHistory()
      }
      const [{ id }] = await db.Message.read.page(partnerId, userId, 1, 0)
      return communicationStore.deleteMessage(id, false)
    },
    { partnerId, all },
  )

/** Blocks somebody, or no longer. */
export const toggleBlock = async (page: Page, contactId: string) =>
  (await getSession(page)).evaluate(({ contactsStore }, id) => contactsStore.toggleContactBlockStatus(id), contactId)

/** Presses a button twice and goes to another chat, all before the app can do anything. */
export async function pressTwiceAndLeave(page: Page, button: Locator, contactId: string) {
  const session = await getSession(page)
  const other = await session.evaluateHandle(({ contactsStore }, id) => contactsStore.getShortContact(id), contactId)
  const element = (await button.elementHandle()) as unknown as JSHandle<HTMLElement>
  await session.evaluate(
    ({ selectionStore }, { element, other }) => {
      element.click()
      element.click()
      return selectionStore.activateContactMode(other)
    },
    { element, other },
  )
}

/** Puts people into the open contact book, on this page alone. */
export const fillContactBook = async (page: Page, names: string[]) =>
  (await getSession(page)).evaluate(({ contactBooksManagerStore: { cActiveContactBook } }, names) => {
    const contacts = names.map((name, i) => {
      const id = String(1e15 + i)
      return [id, { id, updatedAt: 0, accountType: 'private_user', name }] as const
    })
    const { members } = cActiveContactBook as unknown as {
      members: {
        contacts: Map<string, object>
        remove(ids: string[]): void
        show(reading: number, all: object[]): void
      }
    }
    members.remove([...members.contacts.keys()])
    members.show(Infinity, contacts) // no reading comes later
  }, names)

/** Runs statements on the user's database, and has the list of chats read anew. */
export const fillDatabase = async (page: Page, statements: SQLStatement[]) =>
  (await getSession(page)).evaluate(async ({ db, contactBooksManagerStore }, statements) => {
    await db.executeTransaction('sample', statements)
    await contactBooksManagerStore.initializeChats()
  }, statements)

/** The chat at this place of the list goes to its top, as when somebody writes. */
export const raiseChat = async (page: Page, place: number) =>
  (await getSession(page)).evaluate(async ({ db, contactBooksManagerStore, dashboardSearch }, place) => {
    const { id, statuses } = dashboardSearch.cActiveScope.cResults[place]
    await db.Chat.createUpdate({ contactId: id, lastEvent: statuses!.lastEvent!, updatedAt: Date.now() + 1000 })
    await contactBooksManagerStore.handleUpdatedContacts({ update: [id] })
    if (dashboardSearch.cActiveScope.cResults[0].id !== id) throw new Error('The chat is not at the top')
  }, place)

// Messages

export type SampleMessage = { id: string; eHtml: string; linkedId?: string; read?: boolean; fileNames?: string[] }

/** Stores messages that somebody has sent, the newest first, each file with the text "hello". */
export const storeMessages = async (page: Page, senderId: string, messages: SampleMessage[]) =>
  (await getSession(page)).evaluate(
    async ({ db, userId }, { senderId, messages }) => {
      for (const [i, { id, eHtml, linkedId, read = true, fileNames = [] }] of messages.entries()) {
        const createdAt = Date.now() - i * 1000
        const files = fileNames.map(name => ({
          ...{ messageId: id, id: name, name, type: 'text/plain', size: 5, dir: '2026-05-12', hash: name, thumb: 0 },
          attachmentType: 'Text' as never,
        }))
        for (const { dir, hash } of files) await db.files.writeFile(dir, hash, new Blob(['hello']))
        const message = { id, type: 'Editor' as never, senderId, createdAt, savedAt: createdAt, draft: false }
        const receiver = { messageId: id, contactId: userId, listType: 'to' as never }
        await db.Message.create([], { ...message, read, eHtml, linkedId }, [receiver], files)
      }
    },
    { senderId, messages },
  )

export type SampleFile = {
  name: string
  type: string
  kind: `${AttachmentType}`
  content: Uint8Array | string
  thumb?: `${ThumbKind}`
  /** What the message says of a series. */
  series?: Partial<DicomMetadata>
}

/** Stores one message of somebody with these files. Those without content have not arrived. */
export const storeFiles = async (page: Page, senderId: string, files: SampleFile[]) =>
  (await getSession(page)).evaluate(
    async ({ db, userId }, { senderId, files }) => {
      const id = crypto.randomUUID()
      const createdAt = Date.now()
      const records = []
      for (const { name, type, kind, content, thumb = 0, series } of files) {
        const blob = await (await fetch(`data:;base64,${content}`)).blob()
        const dir = content && 'day'
        if (content) await db.files.writeFile(dir, name, new Blob([blob], { type }))
        const file = {
          messageId: id,
          id: name,
          name,
          type,
          size: blob.size || 3e6,
          dir,
          hash: name,
          thumb: Number(thumb),
        }
        const dicomMetadata = series as DicomMetadata | undefined
        records.push({ ...file, attachmentType: kind as AttachmentType, ...(dicomMetadata && { dicomMetadata }) })
      }
      const eHtml = `<p>Files</p>${files.map(({ name }) => `<span data-file="${name}"></span>`).join('')}`
      const message = { id, type: 'Editor' as never, senderId, createdAt, savedAt: createdAt, draft: false, read: true }
      const receiver = { messageId: id, contactId: userId, listType: 'to' as never }
      await db.Message.create([], { ...message, eHtml }, [receiver], records)
    },
    { senderId, files: files.map(file => ({ ...file, content: Buffer.from(file.content).toString('base64') })) },
  )

/** What names a file's content below. */
export const digest = (content: string | Uint8Array) => createHash('sha256').update(content).digest('hex')

/** The stored messages with somebody, the newest first, and the digests of their files as they lie on the device. */
export const readMessages = async (page: Page, partnerId: string) =>
  (await getSession(page)).evaluate(async ({ db, userId }, partnerId) => {
    const digest = async ({ dir, hash }: { dir: string; hash: string }) => {
      const url = await db.files.getFileUrl(dir, hash)
      if (!url) return null
      const bytes = new Uint8Array(await crypto.subtle.digest('SHA-256', await (await fetch(url)).arrayBuffer()))
      return Array.from(bytes, byte => byte.toString(16).padStart(2, '0')).join('')
    }
    return Promise.all(
      (await db.Message.read.page(partnerId, userId, 9, 0)).map(async ({ id, eHtml = '', read }) => {
        const files = await db.File.read.byMessageId(id)
        const entries = files.map(async file => [file.name, await digest(file)] as const)
        const text = eHtml.replace(/<[^>]*>|&nbsp;/g, '').trim()
        return { text, isRead: read, files: Object.fromEntries(await Promise.all(entries)), html: eHtml }
      }),
    )
  }, partnerId)

/** The markup of the newest messages with somebody, and whether all their files are there: quicker than reading these. */
export const readArrived = async (page: Page, partnerId: string, count: number) =>
  (await getSession(page)).evaluate(
    async ({ db, userId }, { partnerId, count }) =>
      Promise.all(
        (await db.Message.read.page(partnerId, userId, count, 0)).map(async ({ id, eHtml }) => {
          const files = await db.File.read.byMessageId(id)
          const exist = await Promise.all(files.map(({ dir, hash }) => db.files.isFileExist(dir, hash)))
          return [eHtml, exist.every(Boolean)]
        }),
      ),
    { partnerId, count },
  )

/** For each receiver of the newest message with somebody: whether it has arrived, and what else is known. */
export const readDeliveries = async (page: Page, partnerId: string) =>
  (await getSession(page)).evaluate(async ({ db, userId }, partnerId) => {
    const [{ id }] = await db.Message.read.page(partnerId, userId, 1, 0)
    const receivers = await db.MessageReceiver.read.byMessageId(id)
    return receivers.map(({ deliverTime, deliverStatus }) => [Boolean(deliverTime), deliverStatus])
  }, partnerId)

/** As if it had been written in the open field. */
export const writeDraft = async (page: Page, html: string) =>
  (await getSession(page)).evaluate(({ editorStore }, html) => editorStore.oEditor!.setHtml(html), html)

/** Shows a message as if it were answered, and answers what is left of its markup. */
export const cleanMessage = async (page: Page, eHtml: string) =>
  (await getSession(page)).evaluate(async ({ chatStore }, eHtml) => {
    chatStore.linkMessage({
      ...{ id: 'trick', type: 'Editor' as never, senderId: '1', createdAt: 1, savedAt: 1, draft: false, read: true },
      eHtml,
    })
    const message = chatStore.oLinkedMessage!
    while (!message.oDetails) await new Promise(resolve => setTimeout(resolve, 5))
    await new Promise(resolve => setTimeout(resolve, 20))
    return message.oDetails.contentEl!.innerHTML
  }, eHtml)

/** So many messages with a file each come into the open chat, one after the other. */
export const receiveMessages = async (page: Page, senderId: string, count: number) =>
  (await getSession(page)).evaluate(
    async ({ userId, communicationStore, chatStore }, { senderId, count }) => {
      for (let i = 0; i < count; i++) {
        const id = crypto.randomUUID()
        const now = Date.now()
        const eHtml = `<p>The finding of today</p><span data-file="${id}"></span>`
        const times = { createdAt: now, savedAt: now }
        const message = { id, type: 'Editor' as never, senderId, ...times, draft: false, read: true, eHtml }
        const file = { id, messageId: id, hash: id, type: 'text/plain', name: 'finding.txt', size: 1, dir: 'day' }
        await communicationStore.saveMessage(
          message,
          [
            {
              contactId: senderId,
              updatedAt: now,
              lastEvent: { type: 'Text' as never, data: { text: 'The finding' } },
            },
          ],
          [{ messageId: id, contactId: userId, listType: 'to' as never }],
          [{ ...file, thumb: 0, attachmentType: 'Text' as never }],
        )
        if (chatStore.oResults!.messages[0].data.id !== id) throw new Error('The message is not in the chat')
        if (i % 5 === 0) await new Promise(requestAnimationFrame) // others are drawn too
      }
    },
    { senderId, count },
  )

/** Of a long chat, the newest messages are let go while somebody reads far down. */
export const isChatCut = async (page: Page) =>
  (await getSession(page)).evaluate(({ chatStore }) => chatStore.oResults!.isCut)

/** What the right button does in the desktop app. */
export const openSelectionMenu = async (page: Page) =>
  (await getSession(page)).evaluate(({ chatStore }) =>
    chatStore.openCtxMenu({ left: 400, right: 400, top: 300, bottom: 300 }),
  )

/** How the link to another device ran. */
export const readLinkType = async (page: Page) =>
  (await getSession(page)).evaluate(({ jobsManagerStore: { connectionsManager } }) => {
    return [...connectionsManager.oTransceivers.values()][0]?.connection.lastConnectionType
  })

// Calls

/** Nobody is asked which camera and microphone to use. */
export const chooseDevices = async (page: Page) =>
  (await getSession(page)).evaluate(({ userSettingsStore }) => userSettingsStore.selectDefaultDevices())

/** A machine that runs several browsers at once falls behind, which would stop the pictures. */
export const ignoreOverload = async (page: Page) =>
  (await getSession(page)).evaluate(({ callManagerStore }) => {
    const { setCallInCalls } = callManagerStore
    callManagerStore.setCallInCalls = call => {
      call.cpuMonitor.destroy()
      setCallInCalls(call)
    }
  })

/** Nobody new may call or write before this user has agreed. */
export const askForConsent = async (page: Page) =>
  (await getSession(page)).evaluate(({ userSettingsStore }) => userSettingsStore.userSetCommunicationWithConsent(true))

export const rejectCalls = async (page: Page) =>
  (await getSession(page)).evaluate(({ userSettingsStore }) => userSettingsStore.setRejectCalls(true))

/** The calls of the active user: whether each rings, waits or runs, and where its participants are. */
export const readCalls = async (page: Page) =>
  (await getSession(page)).evaluate(({ callManagerStore }) =>
    callManagerStore.cCallsList.map(({ cIsIncoming, cIsHolded, oParticipants }) => ({
      state: cIsIncoming ? 'rings' : cIsHolded ? 'waits' : 'runs',
      people: oParticipants.map(({ cStatus }) => `${cStatus}`),
    })),
  )

/** What has come from the first participant of the running call so far: pictures, and the energy of the sound. */
export const readReceived = async (page: Page) =>
  (await getSession(page)).evaluate(async ({ callManagerStore }) => {
    const received = { pictures: 0, sound: 0 }
    const call = callManagerStore.cCallsList.find(({ cIsActive }) => cIsActive)
    const report = await call?.oParticipants[0]?.connection.peerConnection?.getStats()
    for (const record of (report?.values() ?? []) as Iterable<Record<string, unknown>>) {
      if (record.type !== 'inbound-rtp') continue
      if (record.kind === 'video') received.pictures += Number(record.framesDecoded)
      else received.sound += Number(record.totalAudioEnergy)
    }
    return received
  })

/** How many pictures of each participant of the running call have been drawn so far. */
export const readPictures = async (page: Page) =>
  (await getSession(page)).evaluate(async ({ callManagerStore }) => {
    const call = callManagerStore.cCallsList.find(({ cIsActive }) => cIsActive)
    const counts: Record<string, number> = {}
    for (const { userId, connection } of call?.oParticipants ?? []) {
      const report = await connection.peerConnection?.getStats()
      const records = [...((report?.values() ?? []) as Iterable<Record<string, unknown>>)]
      const pictures = records.filter(({ type, kind }) => type === 'inbound-rtp' && kind === 'video')
      counts[userId] = pictures.reduce((sum, { framesDecoded }) => sum + Number(framesDecoded), 0)
    }
    return counts
  })

/** What the user's own camera sends to the running call. */
export const readOwnPicture = async (page: Page) =>
  (await getSession(page)).evaluate(({ callManagerStore }) => {
    const call = callManagerStore.cCallsList.find(({ cIsActive }) => cIsActive)
    const track = call?.localStreams.Main.oVideo?.track
    return track ? ('originalTrack' in track ? 'with a background' : 'as it is') : 'none'
  })

/** A call in which as many tiles show the picture of this device's camera. Nobody else is in it; they are those of `samplePeople`. */
export async function openSampleConference(page: Page, tiles: number) {
  const session = await getSession(page)
  await session.evaluate(async ({ callManagerStore }, count) => {
    const participants = Array.from({ length: count - 1 }, (_, i) => ({
      quorlId: `3${String(i).padStart(15, '0')}`,
      status: 'Requesting' as never,
    }))
    const request = { callId: 'sample', owner: '4', requestId: 'sample', participants }
    callManagerStore.handleMessageRequestIn(request as never)
    const [call] = callManagerStore.cCallsList
    call.setLocalAcceptTime(Date.now())
    const camera = await navigator.mediaDevices.getUserMedia({ video: { width: 640, height: 360 } })
    const [track] = camera.getVideoTracks()
    call.localStreams.Main.updateTracks(undefined, track)
    for (const { remoteStreams, connection } of call.oParticipants) {
      remoteStreams.Main.updateTracks(undefined, track, true)
      Object.defineProperty(connection, 'oDataChannelIsOpened', { value: true })
      connection.oConnectionState = 'connected'
    }
  }, tiles)
}

/** The calls with somebody as their chat has them. */
export const readNotedCalls = async (page: Page, partnerId: string) =>
  (await getSession(page)).evaluate(async ({ db, userId }, partnerId) => {
    const messages = await db.Message.read.page(partnerId, userId, 9, 0)
    return messages.flatMap(({ cCallId, cDuration = 0, cDeclined, read }) =>
      cCallId ? [{ hasTalked: cDuration > 0, isDeclined: Boolean(cDeclined), isRead: Boolean(read) }] : [],
    )
  }, partnerId)

/** Presses "call" on several devices, before any of them has heard of the others. */
export const callAtOnce = (pages: readonly Page[]) =>
  Promise.all(
    pages.map(async page =>
      (await getSession(page)).evaluate(({ callManagerStore, selectionStore }) => {
        const ids = selectionStore.cContacts.map(({ id }) => id)
        return callManagerStore.makeCall(true, undefined, ids)
      }),
    ),
  )

/** Takes the call that rings, and answers when. */
export const takeCall = async (page: Page, withVideo = false): Promise<number> =>
  (await getSession(page)).evaluate(({ callManagerStore }, withVideo) => {
    const time = performance.timeOrigin + performance.now()
    callManagerStore.cCallsList[0]?.acceptCall(withVideo)
    return time
  }, withVideo)

export const hangUp = async (page: Page) =>
  (await getSession(page)).evaluate(({ callManagerStore }) => callManagerStore.cCallsList[0].closeCall())

/** Somebody calls this device. */
export const waitForRing = (page: Page) =>
  page.waitForFunction(() => root!.sessionsStore.cActiveSession!.callManagerStore.cCallsList[0]?.cIsIncoming)

/** The camera takes a moment to open. */
export const waitForOwnPicture = (page: Page) =>
  page.waitForFunction(
    () => root!.sessionsStore.cActiveSession!.callManagerStore.cCallsList[0]?.localStreams.Main.oVideo,
  )

export const waitForSilence = (page: Page) =>
  page.waitForFunction(() => !root!.sessionsStore.cActiveSession!.callManagerStore.oCalls.size)

/** When the next call shows the first picture of its first participant. */
export const waitForPicture = async (page: Page): Promise<number> =>
  (await getSession(page)).evaluate(
    ({ callManagerStore }) =>
      new Promise<number>(resolve => {
        const timer = setInterval(() => {
          const picture = callManagerStore.cCallsList[0]?.oParticipants[0]?.remoteStreams.Main.oVideo?.node
          if (!picture) return
          clearInterval(timer)
          const video = picture as HTMLVideoElement
          video.requestVideoFrameCallback(() => resolve(performance.timeOrigin + performance.now()))
        }, 1)
      }),
  )

/** How long somebody may be away from a call. Answers what ends that. */
export async function setReconnectionTime(page: Page, ms: number) {
  const set = (ms: number) =>
    page.evaluate(ms => {
      const { oGeneralSettings, setGeneralSettings } = root!.settingsStore
      setGeneralSettings({ ...oGeneralSettings, reconnectionTime: ms })
      return oGeneralSettings.reconnectionTime
    }, ms)
  const usual = await set(ms)
  return () => set(usual)
}

/** As after a call of some length. */
export const askForRating = async (page: Page) =>
  (await getSession(page)).evaluate(({ callManagerStore }) =>
    callManagerStore.openCallFeedback({ oLocalAcceptTime: Date.now() } as never),
  )

/** How the link of the running call runs. */
export const readCallRoad = async (page: Page) =>
  (await getSession(page)).evaluate(
    ({ callManagerStore }) => callManagerStore.cCallsList[0]?.oParticipants[0]?.connection.oConnectionType,
  )

// Medical images

/** Values of the shown image at these places, and the colours in which they are drawn. */
export const readImage = async (page: Page, places: readonly (readonly [x: number, y: number])[]) =>
  (await getSession(page)).evaluate(async ({ viewerStore }, places) => {
    // An image is drawn in the frame after the one that names it.
    for (let i = 0; i < 2; i++) await new Promise(requestAnimationFrame)
    const { store } = viewerStore.board.part.cActiveSrc as unknown as { store: ViewerCsDicom }
    const image = store.oRendererStore!.oViewports.get('Tile1' as TileName)!.getImageData()!
    const canvas = document.querySelector<HTMLCanvasElement>('[data-shown] canvas')!
    const size = Math.min(canvas.width / image.width, canvas.height / image.height)
    return places.map(([x, y]) => {
      const left = canvas.width / 2 + (x + 0.5 - image.width / 2) * size
      const top = canvas.height / 2 + (y + 0.5 - image.height / 2) * size
      return {
        value: [image.voxelManager!.getAtIJK(x, y, 0) as number | number[]].flat().map(Number),
        drawn: Array.from(canvas.getContext('2d')!.getImageData(left, top, 1, 1).data.slice(0, 3)),
      }
    })
  }, places)

export const showNextSeries = async (page: Page) =>
  (await getSession(page)).evaluate(({ viewerStore }) => viewerStore.board.part.paging.moveNextSeries())

/** So many images of a user's open series are in memory. */
export const countLoadedImages = (page: Page, userId: string) =>
  page.evaluate(userId => {
    const { viewerStore } = root!.sessionsStore.oSessions.get(userId)!
    return (viewerStore.board.part.cActiveSrc!.store as unknown as ViewerCsDicom).oRendererStore!.oLoadedCount
  }, userId)

/** Where the light part of the shown image lies, from the middle of its tile. */
export const findLight = (page: Page) =>
  page.locator('[data-shown] canvas').evaluate((canvas: HTMLCanvasElement) => {
    const { width, height } = canvas
    const { data } = canvas.getContext('2d')!.getImageData(0, 0, width, height)
    const sum = { x: 0, y: 0, count: 0 }
    for (let i = 0; i < width * height; i++) {
      if (data[i * 4] < 200) continue
      sum.x += (i % width) - width / 2
      sum.y += Math.floor(i / width) - height / 2
      sum.count++
    }
    return { x: sum.x / sum.count, y: sum.y / sum.count }
  })

/** Shows a series that lies in an archive's server, as the search of such archives does. */
export const viewArchived = async (
  page: Page,
  urls: string[],
  login?: { basic: string },
  frames = 1,
  modality: `${Modality}` = 'OT',
) =>
  (await getSession(page)).evaluate(
    ({ viewerStore }, { urls, login, frames, modality }) =>
      viewerStore.view(
        [
          {
            ...{ id: 'series', name: '', size: 0, type: 'application/dicom', srcs: urls, srcAuth: login },
            ...{ attachmentType: 'MedicalImage' as never, isAudioRecordedInQuorl: false, audioHasThumb: false },
            ...{ dicomWadoMetadata: urls.map(() => frames), createdAt: 0, thumbSrc: `${urls[0]}/frames/1/rendered` },
            dicomMetadata: {
              ...{ studyId: 'study', seriesId: 'series', seriesLength: urls.length * frames, modality },
              ...{ sopClassId: '', sopClassType: 'Default' as never },
            },
          },
        ],
        'Wado' as never,
      ),
    { urls, login, frames, modality },
  )
