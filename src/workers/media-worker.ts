import { type MediaAnswer, type MediaRequest, mediaWork } from './media-work'

onmessage = async ({ data: { id, name, argument } }: MessageEvent<MediaRequest>) => {
  const answer: MediaAnswer = { id }
  try {
    answer.result = await mediaWork[name](argument)
  } catch (error) {
    answer.error = String(error)
  }
  postMessage(answer)
}
