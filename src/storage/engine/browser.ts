import type { SQLitePlugin } from './plugin'
import { linkWorker } from './worker-link'

/** SQLite in a worker of its own, in memory: nothing of it outlives the page. */
export async function createBrowserSQLite(): Promise<SQLitePlugin> {
  const worker = new Worker(new URL('./browser-worker.ts', import.meta.url), { type: 'module' })
  await new Promise<void>((resolve, reject) => {
    worker.onmessage = ({ data }) => (data.ready ? resolve() : reject(new Error(data.error)))
    worker.onerror = () => reject(new Error('The databases could not be started'))
  })
  const link = linkWorker(request => worker.postMessage(request))
  worker.onmessage = event => link.receive(event.data)
  worker.onerror = event => link.end(new Error(`The databases have stopped: ${event.message}`))
  return link.sqlite
}
