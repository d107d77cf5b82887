/*
 * Takes a session through signing in, writing a message and opening a study while four logs are
 * collecting, then opens everything the debug views could show and searches it for the secrets
 * used on the way. Logs, stored tables and store states are searched apart, because the message
 * text may stand in the tables but not in the logs. Since finding nothing proves little by itself,
 * the test also checks that the logs have entries and that harmless text can be found.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import { appDebug, DebugSection } from 'src/core/base/debug'
import { getBasicAuth } from 'src/core/addresses/basic-auth'
import { MediaService } from 'src/storage/media-service'
import type { RootStore } from '../root-store'
import { startBeforeEach, type TestDevice } from '../test-device'
import { debugLogs } from './debug-logs'
import { DebugStore } from './debug-store'
import { getObservableState } from './observable-state'
import { isBranch, listNodes } from './tree-nodes'

let device: TestDevice
let root: RootStore
startBeforeEach('shell', (...started) => ([device, root] = started))
beforeEach(() => {
  for (const name of ['DOMParser', 'NodeFilter']) vi.stubGlobal(name, Reflect.get(window, name))
  vi.spyOn(MediaService, 'getBase64FromBlob').mockResolvedValue('')
})

/** Every text below a node, as somebody sees it who opens all of them; with the way to each. */
function openAll(value: unknown, texts = new Map<string, string>(), way = '', seen = new Set<unknown>()) {
  // A value that isn't text counts as empty, but the way to it is kept, so that names are searched
  // as well.
  if (!isBranch(value)) texts.set(way, typeof value === 'string' ? value : '')
  else if (!seen.has(value)) {
    // `seen` is shared by the whole walk: it ends circles, and an object that can be reached by
    // two ways is opened on the first one only.
    seen.add(value)
    for (const node of listNodes(value)) openAll(node.value, texts, `${way}/${node.name}`, seen)
  }
  return texts
}

/**
 * Gives back the ways and not the texts, so a failure tells where to look.
 */
const find = (texts: Map<string, string>, secret: string) =>
  [...texts].flatMap(([way, text]) => (way.includes(secret) || text.includes(secret) ? way : []))

it('who signs in, writes and opens a study leaves no login, token or key in the debug views, and no text in the logs', async () => {
  const debug = new DebugStore(root)
  const sections = ['ApiRequests', 'SocketMessages', 'DebugMessages', 'SQLStatements'] as DebugSection[]
  // Switched on before signing in, so that the login itself falls into the logs. The same toggle
  // below switches them off again.
  for (const section of sections) debug.toggleCollectedDataType(section)
  const session = await device.signIn(root, 'anna')
  const contact = await session.contactsStore.getShortContact(device.server.idOf('ben'))
  await session.selectionStore.activateContactMode(contact)
  const text = 'The nodule has grown'
  session.editorStore.restore(`<p>${text}</p>`, new Map())
  expect(await session.communicationStore.queueOutgoingQmailCreation()).toBe(true)
  // Waits until the message has left the queue, so that the traffic of sending it is in the logs
  // too.
  await vi.waitUntil(() => !session.communicationStore.oSendingQueue.length, 5000)
  const login = { username: 'archive-user', password: 'archive-password' }
  const item = { url: 'https://archive.example/instances/1' }
  const metadata = { studyId: '1', seriesId: '2', seriesLength: 1, modality: 'CT', sopClassId: '3' }
  await root.iframeQidoComStore!.openStudy({ data: { 1: { 2: { items: [item], metadata } } }, ...login })
  // Makes sure that the archive login really arrived in the store; otherwise its absence from the
  // views would mean nothing.
  expect(session.viewerStore.oSrcList[0].srcAuth?.basic).toBe(getBasicAuth(login.username, login.password))
  await vi.waitUntil(() => session.userSettingsStore.oTurnCredentials, 5000)
  await debug.updatePublicDatabaseState()
  await debug.updatePrivateDatabaseState()
  for (const section of sections) debug.toggleCollectedDataType(section)

  const { apiRequests, socketMessages, debugMessages, SQLStatements } = debugLogs
  const logs = openAll({ apiRequests, socketMessages, debugMessages, SQLStatements })
  const tables = openAll([debug.publicDatabaseState, debug.privateDatabaseState])
  const states = openAll([getObservableState(root), getObservableState(session)])
  // Guards against an empty success: each log needs at least three entries, and the search has to
  // find the archive's address in the states and the message text in the tables.
  expect([apiRequests, socketMessages, debugMessages, SQLStatements].filter(log => log.length < 3)).toEqual([])
  expect([find(states, 'archive.example').length > 0, find(tables, text).length > 0]).toEqual([true, true])

  // Up to thirty characters from within the row as it is stored, read directly from the database
  // and not through `cleanTables`.
  const savedLogin = JSON.stringify(await device.publicDb.Setting.read.single('Haystacks')).slice(30, 60)
  const secrets = {
    password: 'typed-password',
    token: session.oToken,
    relay: session.userSettingsStore.oTurnCredentials!.password,
    archive: login.password,
    archiveHeader: getBasicAuth(login.username, login.password)!,
    savedLogin,
  }
  // A very short secret could turn up by chance, and an empty one would be found in every text.
  expect(Object.values(secrets).filter(secret => secret.length < 6)).toEqual([])
  const leaks = Object.entries(secrets).flatMap(([name, secret]) =>
    [logs, tables, states].flatMap(shown => find(shown, secret)).map(way => `${name}: ${way}`),
  )
  expect(leaks).toEqual([])
  expect(find(logs, text)).toEqual([])
  // With all four sections toggled off, no hook may be left behind.
  expect(Object.keys(appDebug)).toEqual([])
})
