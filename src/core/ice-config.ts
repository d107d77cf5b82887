import { Environment } from './environment'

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
