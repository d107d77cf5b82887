/*
 * Runs inside a browser page and makes it one end of a peer link that a test steers through the
 * global `links`. `begin` puts the real ConnectionsManager on a stub session and has to come
 * first, because connecting, hearing, talking and ending all use that manager. Its outgoing
 * signals leave through `signal`, and those of the other device come back in through `hear`. Once
 * a link stands, `say` sends a message over it, and the id it carries should turn up in `heard` on
 * the other page.
 */
import { ConnectionSocketMessage } from 'src/api/socket-messages'
import { Environment } from 'src/core/environment/environment'
import type { SessionStore } from 'src/stores/session/session-store'
import { ConnectionsManager } from 'src/stores/transfer/connections-manager'
import { type PeerMessage, PeerMessageType } from 'src/stores/transfer/peer-messages'

/** Provided by the test, which plays the signalling server. */
declare const signal: (type: string, payload: object) => void

const heard: string[] = []
let manager: ConnectionsManager
/**
 * Stays true once a signal has left, even after `end`.
 */
let hasCalled = false

export const links = {
  heard,

  /** Makes this page a device with a session that does nothing but links. */
  begin(userId: string, deviceId: string) {
    Object.defineProperty(Environment, 'deviceId', { value: deviceId })
    const jobsManagerStore = {
      decreaseTargetQuality: () => undefined,
      updateReceiveLogs: () => undefined,
      connectionsManager: undefined as ConnectionsManager | undefined,
    }
    manager = new ConnectionsManager({
      _root: { socketApi: { serverTimeDelta: 0 } },
      userId,
      // Nobody waits for a relay here.
      userSettingsStore: { oTurnCredentials: { username: '', password: '', expireAt: Infinity } },
      actualizeTurnCredentials: () => undefined,
      emitSocketMessage: ({ type, payload }: { type: string; payload: object }) => {
        hasCalled = true
        signal(type, payload)
      },
      communicationStore: { updateComRequest: async (id: string) => heard.push(id) },
      jobsManagerStore,
    } as unknown as SessionStore)
    // Manager and jobs store refer to each other, so this half can only be filled in once the
    // manager exists.
    jobsManagerStore.connectionsManager = manager
  },

  hear(type: string, payload: never) {
    if (type === ConnectionSocketMessage.DescOut) manager.handleMessageDescIn(payload)
    else manager.handleMessageIceIn(payload)
  },

  /** As a job does. */
  connect: (deviceId: string, userId: string) => void manager.getOrCreateTransceiver(deviceId, userId, true),
  end() {
    // The getter copies the map's values into an array, so the loop isn't disturbed if destroying
    // a transceiver takes it out of the map.
    links.transceivers.forEach(transceiver => transceiver.destroy())
    // Emptied in place, because `links.heard` is this same array.
    heard.length = 0
  },
  get transceivers() {
    return [...manager.oTransceivers.values()]
  },
  get hasCalled() {
    return hasCalled
  },
  get isConnected() {
    // Two transceivers at once count as not connected, so a wait on this also waits until one of
    // two crossing links is gone.
    return manager.oTransceivers.size === 1 && links.transceivers[0].connection.cConnected
  },
  say(contactId: string) {
    const message: PeerMessage = { comSessionId: crypto.randomUUID(), type: PeerMessageType.ComAccess, contactId }
    links.transceivers[0].connection.sendMessage(message)
  },
}
export type Links = typeof links

Object.assign(globalThis, { links })
