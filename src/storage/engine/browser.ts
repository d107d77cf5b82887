/*
 * Starts the worker, waits until it reports ready, and only then returns a plugin whose calls
 * travel to it over a link. A failed start terminates the worker and rejects.
 */
import { linkWorker } from 'src/core/loading/worker-link'
import { remoteSQLite, type SQLiteCall, type SQLitePlugin } from './plugin'

/** SQLite in a worker of its own, in memory: nothing of it outlives the page. */
export async function createBrowserSQLite(): Promise<SQLitePlugin> {
  const worker = new Worker(new URL('./browser-worker.ts', import.meta.url), { type: 'module' })
  await new Promise<void>((resolve, reject) => {
    const fail = (reason: string) => {
      worker.terminate()
      reject(new Error(reason))
    }
    worker.onmessage = ({ data }) => (data.ready ? resolve() : fail(data.error))
    worker.onerror = () => fail('The databases could not be started')
  })
  const link = linkWorker<SQLiteCall>(request => worker.postMessage(request))
  // Takes over from the start-up handlers, whose promise is settled by now: messages are answers
  // to calls from here on, and an error ends the link.
  worker.onmessage = event => link.receive(event.data)
  worker.onerror = event => link.end(new Error(`The databases have stopped: ${event.message}`))
  return remoteSQLite(link.call)
}
