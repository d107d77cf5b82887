/*
 * Checks which typed texts become a web address, and that an accepted one is trimmed or completed
 * but otherwise kept as typed.
 */
import { expect, it } from 'vitest'
import { completeWebAddress } from './web-address'

// "localhost:8080" would parse with "localhost:" as its scheme; lacking "://", it is completed
// instead.
it.each([
  ['roster.example.org/week', 'https://roster.example.org/week'],
  ['httpbin.org', 'https://httpbin.org'],
  [' HTTP://a.example ', 'HTTP://a.example'],
  ['localhost:8080', 'https://localhost:8080'],
  ['http://10.0.0.7:8080/#/rooms', 'http://10.0.0.7:8080/#/rooms'],
  ['', null],
  ['https://', null],
  ['two words', null],
  ['ftp://a.example', null],
  ['file:///etc/passwd', null],
  ['javascript:alert(1)', null],
  ['javascript://a.example/%0Aalert(1)', null],
  ['data:text/html,x', null],
  ['mailto:anna@a.example', null],
])('%j leads to %j', (typed, address) => {
  expect(completeWebAddress(typed)).toBe(address)
})
