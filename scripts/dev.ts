/*
 * The sources need the server's `http`, so they come after it, and each request waits for them.
 */
import { serveSources } from '../server/sources.ts'
import { serve } from './serve.ts'

const server = await serve({
  specialAccounts: true,
  handlers: [async (request, response) => (await sources).handle(request, response)],
})
const sources = serveSources(server.http)
server.http.once('close', () => void sources.then(({ close }) => close()))
