/*
 * Runs the `imageWork` method that a message names and posts its answer, handing over an
 * `ArrayBuffer` instead of copying it.
 */
import { answerCalls } from 'src/core/loading/worker-link'
import { type ImageWork, imageWork } from './image-work'

type Call = { name: keyof ImageWork; argument: any }

const answer = answerCalls(
  ({ name, argument }: Call): Promise<unknown> => imageWork[name](argument),
  message => postMessage(message, { transfer: message[1] instanceof ArrayBuffer ? [message[1]] : [] }),
)
onmessage = event => void answer(event.data)
