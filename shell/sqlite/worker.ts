import { parentPort, workerData } from 'node:worker_threads'
import { createEngine } from 'src/storage/engine/engine'
import { answerCalls } from 'src/storage/engine/worker-link'
import { createNativeDriver } from './native-driver'

const answer = answerCalls(createEngine(createNativeDriver(workerData.directory)), message =>
  parentPort!.postMessage(message),
)
parentPort!.on('message', request => (request === 'end' ? parentPort!.close() : void answer(request)))
