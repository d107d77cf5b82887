/*
 * Serves files of a temporary folder over HTTP and checks the content type found from their
 * content, along with the sandboxing policy. Each case overwrites the same file and fetches it by
 * its address.
 */
import { mkdtemp, rm, writeFile } from 'node:fs/promises'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { createFileAddresses } from './file-addresses'

let root: string
let addressOf: (path: string) => string
const server = createServer()
beforeAll(async () => {
  root = await mkdtemp(join(tmpdir(), 'files-'))
  await new Promise<void>(done => server.listen(0, '127.0.0.1', done))
  // The addresses contain the port, which is known only once the server listens; hence the request
  // handler is added afterwards.
  const addresses = createFileAddresses(`http://127.0.0.1:${(server.address() as AddressInfo).port}`, root)
  addressOf = addresses.addressOf
  server.on('request', (request, response) => void addresses.handle(request, response, async path => path))
})
afterAll(async () => {
  server.close()
  await rm(root, { recursive: true })
})

// Comments, an XML declaration and a doctype may precede the svg tag. One that stands only inside
// a comment doesn't make the file an image.
test.each([
  ['<!-- a --> <!-- b -->\n<svg xmlns="http://www.w3.org/2000/svg"/>', 'image/svg+xml'],
  ['<?xml version="1.0"?><!DOCTYPE svg><!----><svg>', 'image/svg+xml'],
  // A comment may seem to end in many places.
  [`${'<!---->'.repeat(500)}text`, 'application/octet-stream'],
  ['<!-- <svg> --><html><script>alert(1)</script>', 'application/octet-stream'],
])('%.60s is sent as %s, and runs nothing', async (content, type) => {
  const path = join(root, 'file')
  await writeFile(path, content)
  const { headers } = await fetch(addressOf(path))
  expect([headers.get('content-type'), headers.get('content-security-policy')]).toEqual([
    type,
    expect.stringMatching(/^sandbox; default-src 'none'/),
  ])
})
