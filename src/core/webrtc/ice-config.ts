import { Environment } from '../environment/environment'
import { isLargerId } from '../accounts/user-id'

/** Where two devices look for a way to each other: one relay host on all its ports, or only what they find themselves. */
export function buildIceConfig(host: string, username?: string | null, credential?: string | null): RTCConfiguration {
  const urls = Environment.stunTurnPorts.flatMap(port => [
    `stun:${host}:${port}`,
    `turn:${host}:${port}?transport=udp`,
    `turn:${host}:${port}?transport=tcp`,
  ])
  return {
    bundlePolicy: 'max-bundle',
    iceTransportPolicy: 'all',
    iceServers: username && credential ? [{ urls, username, credential }] : [],
  }
}

/** Both ends choose the same host, since only the two user ids decide. */
export function pickTurnHost(userA: string, userB: string, hosts: readonly string[]): string {
  const firstDigits = Number((isLargerId(userA, userB) ? userA : userB).slice(0, 2))
  return hosts[Math.floor((firstDigits * hosts.length) / 100)]
}

type Credentials = [username?: string | null, credential?: string | null]

export const buildQmailIceConfig = (userId: string, peerId: string, ...credentials: Credentials) =>
  buildIceConfig(pickTurnHost(userId, peerId, Environment.turnHostsQmails), ...credentials)

export const buildCallIceConfig = (userId: string, peerId: string, ...credentials: Credentials) =>
  buildIceConfig(pickTurnHost(userId, peerId, Environment.turnHostsCalls), ...credentials)
