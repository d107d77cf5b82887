/*
 * Checks how two devices agree on a relay host, which server addresses they get from it, and how
 * the link between them is named afterwards. The functions are pure except for the host and port
 * lists, which they read from the shared Environment.
 */
import { expect, it } from 'vitest'
import { classifyCandidates, isSameLocalNetwork } from './connection-type'
import { Environment } from '../environment/environment'
import { buildCallIceConfig, buildQmailIceConfig, pickTurnHost } from './ice-config'
import { ConnectionType } from '../records/record-enums'

/**
 * Pads with zeros on the right, so user('1') begins with the digits 10, not 01.
 */
const user = (start: string, length = 16) => start.padEnd(length, '0')

// The larger id's first two digits choose: 49 * 2 / 100 rounds down to 0, 50 * 2 / 100 is 1. In
// the last row the id of 20 characters counts as larger than the shorter 99…, and its 10 leads to
// the first host.
it.each([
  [user('49'), user('10'), 'first'],
  [user('50'), user('10'), 'second'],
  [user('10'), user('99'), 'second'],
  [user('99'), user('10', 20), 'first'],
])('users %s and %s meet at the %s of two relay hosts, whoever of them asks', (a, b, host) => {
  expect(pickTurnHost(a, b, ['first', 'second'])).toBe(host)
  expect(pickTurnHost(b, a, ['first', 'second'])).toBe(host)
  expect(pickTurnHost(a, b, ['only'])).toBe('only')
})

it('the relay is asked on each port by each road, and not without credentials', () => {
  // Overwrites the shared object and doesn't restore it, so tests added below would see these
  // lists too.
  Object.assign(Environment, { turnHostsQmails: ['a', 'b'], turnHostsCalls: ['c'], stunTurnPorts: ['3478', '443'] })
  const [one, other] = [user('1'), user('9')]
  // The larger id begins with 90, and 90 * 2 / 100 rounds down to 1: host b.
  expect(buildQmailIceConfig(one, other, 'name', 'word').iceServers).toEqual([
    {
      urls: ['3478', '443'].flatMap(port => [
        `stun:b:${port}`,
        `turn:b:${port}?transport=udp`,
        `turn:b:${port}?transport=tcp`,
      ]),
      username: 'name',
      credential: 'word',
    },
  ])
  expect(buildCallIceConfig(one, other, 'name', 'word').iceServers).toMatchObject([
    { urls: expect.arrayContaining(['stun:c:443']) },
  ])
  expect(buildQmailIceConfig(one, other, 'name', null).iceServers).toEqual([])
})

// IPv6 addresses are compared by their first four groups: 2001:DB8::5 is filled up to
// 2001:db8:0:0, as is 2001:db8:0:0:1::7.
it.each([
  ['192.168.1.5', '192.168.1.77', true],
  ['192.168.1.5', '192.168.2.5', false],
  ['fd00::1', '2001:db8::1', true],
  ['FD00::1', '2001:db8::1', false],
  ['2001:DB8::5', '2001:db8:0:0:1::7', true],
  ['2001:db8:1::5', '2001:db8::7', false],
  ['::1', '0:0::2', true],
  ['192.168.1.5', 'fe80::1', false],
  ['', '', false],
])('%s and %s are in one local network: %s', (a, b, expected) => {
  expect(isSameLocalNetwork(a, b)).toBe(expected)
})

const at = (address?: string, type = 'host') => ({ address, type })
// A relay on either side decides before the addresses are looked at.
it.each([
  [at('192.168.1.5', 'relay'), at('192.168.1.6'), ConnectionType.Turn],
  [at('192.168.1.5'), at('192.168.1.6', 'relay'), ConnectionType.Turn],
  [at('192.168.1.5'), at('192.168.1.6'), ConnectionType.Host],
  [at('[fd00::2]'), at('[2001:db8::2]'), ConnectionType.Host],
  [at('a.local'), at('b.local'), ConnectionType.Host],
  [at('a.local'), at('192.168.1.6'), ConnectionType.PeerToPeer],
  [at('redacted-ip.invalid'), at('fe80::1'), ConnectionType.PeerToPeer],
  [at(), at(), ConnectionType.PeerToPeer],
])('a link from %o to %o is called %s', (local, remote, expected) => {
  expect(classifyCandidates(local, remote)).toBe(expected)
})
