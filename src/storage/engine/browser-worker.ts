import { createEngine } from './engine'
import { createWasmDriver } from './wasm-driver'
import { answerCalls } from './worker-link'

try {
  const answer = answerCalls(createEngine(await createWasmDriver()), message => postMessage(message))
  onmessage = event => void answer(event.data)
  postMessage({ ready: true })
} catch (error) {
  postMessage({ error: String(error) })
}
