import { Worker } from 'node:worker_threads'
import { linkWorker } from 'src/core/loading/worker-link'
import { remoteSQLite, type SQLiteCall, type SQLitePlugin } from 'src/storage/engine/plugin'

/** SQLite on the files of a directory, in a thread of its own: a large transaction holds nothing else up. */
export function createNativeEngine({ directory }: { directory: string }): SQLitePlugin & { end(): Promise<void> } {
  const worker = new Worker(new URL('./start-worker.mjs', import.meta.url), { workerData: { directory } })
  const link = linkWorker<SQLiteCall>(request => worker.postMessage(request))
  worker.on('message', link.receive)
  worker.on('error', error => link.end(new Error(`The databases have stopped: ${error.message}`)))
  const exited = new Promise<void>(resolve => {
    worker.once('exit', () => {
      link.end(new Error('The databases have stopped'))
      resolve()
    })
  })
  return {
    ...remoteSQLite(link.call),
    /** Ends the thread once every call made so far is done. */
    end() {
      worker.postMessage('end')
      return exited
    },
  }
}
