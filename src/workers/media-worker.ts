import { answerCalls } from 'src/core/worker-link'
import { type MediaCall, mediaWork } from './media-work'

const answer = answerCalls(({ name, argument }: MediaCall) => mediaWork[name](argument), postMessage)
onmessage = event => void answer(event.data)
