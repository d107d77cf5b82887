import { Environment } from '../environment/environment'
import { ConnectionType } from '../records/record-enums'

type Candidate = { type?: string | null; address?: string | null }

/** What browsers tell in place of an address that the other side hasn't named, even in the same network. */
const HIDDEN_ADDRESS = 'redacted-ip.invalid'
const LOCAL_PREFIXES = ['fe80', 'fd', 'fc']

/** The first half of an IPv6 address; its "::" stands for as many zeros as are missing. */
function readNetwork(address: string) {
  const [start, end = ''] = address.toLowerCase().split('::')
  const groups = start ? start.split(':') : []
  const missing = 8 - groups.length - (end ? end.split(':').length : 0)
  if (address.includes('::')) groups.push(...Array.from({ length: Math.max(0, missing) }, () => '0'))
  return [...groups, ...end.split(':')].slice(0, 4).join(':')
}

export function isSameLocalNetwork(a: string, b: string): boolean {
  if (a.includes('.') && b.includes('.')) {
    return a.split('.').slice(0, 3).join('.') === b.split('.').slice(0, 3).join('.')
  }
  if (!a.includes(':') || !b.includes(':')) return false
  return (
    [a, b].some(address => LOCAL_PREFIXES.some(prefix => address.startsWith(prefix))) ||
    readNetwork(a) === readNetwork(b)
  )
}

export function classifyCandidates(local: Candidate, remote: Candidate): ConnectionType {
  if (local.type === 'relay' || remote.type === 'relay') return ConnectionType.Turn
  const [a, b] = [local, remote].map(({ address }) => (address ?? '').replace(/^\[|\]$/g, ''))
  if (a === HIDDEN_ADDRESS || b === HIDDEN_ADDRESS) return ConnectionType.PeerToPeer
  const haveLocalNames = a.endsWith('.local') && b.endsWith('.local')
  return haveLocalNames || isSameLocalNetwork(a, b) ? ConnectionType.Host : ConnectionType.PeerToPeer
}

/** How an established link runs; null where the browser doesn't tell. */
export function getConnectionType(connection: RTCPeerConnection): ConnectionType | null {
  const pair = Environment.isFirefox ? null : connection.sctp?.transport.iceTransport?.getSelectedCandidatePair?.()
  return pair?.local && pair.remote ? classifyCandidates(pair.local, pair.remote) : null
}
