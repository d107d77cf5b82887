import { answerCalls } from 'src/core/loading/worker-link'
import { type MediaCall, mediaWork } from './media-work'

/** Bytes are given away: copying them takes longer than reading them. */
const answer = answerCalls(
  ({ name, argument }: MediaCall): Promise<unknown> => mediaWork[name](argument),
  message => {
    const [, result] = message
    const given = Array.isArray(result) ? result.filter(part => part instanceof ArrayBuffer) : []
    postMessage(message, { transfer: given })
  },
)
onmessage = event => void answer(event.data)
