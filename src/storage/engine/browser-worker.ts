/*
 * Builds the engine on the WebAssembly driver and serves the calls posted to this worker, after
 * reporting that it is ready or why it is not.
 */
import { answerCalls } from 'src/core/loading/worker-link'
import { createEngine } from './engine'
import { callSQLite, type SQLiteCall } from './plugin'
import { createWasmDriver } from './wasm-driver'

try {
  const engine = createEngine(await createWasmDriver())
  const answer = answerCalls((call: SQLiteCall) => callSQLite(engine, call), postMessage)
  // Set before the ready message, which invites the first call.
  onmessage = event => void answer(event.data)
  postMessage({ ready: true })
} catch (error) {
  postMessage({ error: String(error) })
}
