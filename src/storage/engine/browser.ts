import { linkWorker } from 'src/core/worker-link'
import { remoteSQLite, type SQLiteCall, type SQLitePlugin } from './plugin'

/** SQLite in a worker of its own, in memory: nothing of it outlives the page. */
export async function createBrowserSQLite(): Promise<SQLitePlugin> {
  const worker = new Worker(new URL('./browser-worker.ts', import.meta.url), { type: 'module' })
  await new Promise<void>((resolve, reject) => {
    worker.onmessage = ({ data }) => (data.ready ? resolve() : reject(new Error(data.error)))
    worker.onerror = () => reject(new Error('The databases could not be started'))
  })
  const link = linkWorker<SQLiteCall>(request => worker.postMessage(request))
  worker.onmessage = event => link.receive(event.data)
  worker.onerror = event => link.end(new Error(`The databases have stopped: ${event.message}`))
  return remoteSQLite(link.call)
}
