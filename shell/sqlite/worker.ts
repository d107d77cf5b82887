/*
 * Runs the SQLite engine on this thread: each message from the parent becomes an engine call whose
 * answer goes back through the same port, until 'end' closes that port.
 */
import { parentPort, workerData } from 'node:worker_threads'
import { answerCalls } from 'src/core/loading/worker-link'
import { createEngine } from 'src/storage/engine/engine'
import { callSQLite, type SQLiteCall } from 'src/storage/engine/plugin'
import { createNativeDriver } from './native-driver'

const engine = createEngine(createNativeDriver(workerData.directory))
const answer = answerCalls(
  (call: SQLiteCall) => callSQLite(engine, call),
  message => parentPort!.postMessage(message),
)
parentPort!.on('message', request => (request === 'end' ? parentPort!.close() : void answer(request)))
