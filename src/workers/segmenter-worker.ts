/*
 * Answers the page's messages with one segmenter, which INIT opens and CLEANUP releases. Whatever
 * a handler throws goes back as an ERROR message.
 */
import { messageOf } from 'src/core/failures/failures'
import type { SegmenterAnswer, SegmenterRequest } from './segmentation/messages'
import { Segmenter } from './segmentation/segmenter'

let segmenter: Segmenter | null = null

const post = (answer: SegmenterAnswer, transfer: Transferable[] = []) => postMessage(answer, { transfer })

const ANSWERS: { [T in SegmenterRequest['type']]: (request: SegmenterRequest & { type: T }) => Promise<void> } = {
  async INIT() {
    segmenter = await Segmenter.open()
    post({ type: 'INIT_DONE' })
  },
  async SEGMENT({ bitmap, timestampMs }) {
    // Without a segmenter the picture gets no answer, but must still be closed to free its memory.
    if (!segmenter) return bitmap.close()
    const maskBytes = await segmenter.segment(bitmap)
    post({ type: 'MASK', maskBytes, timestampMs }, [maskBytes.buffer])
  },
  async CLEANUP() {
    // Cleared before the wait, so that a picture arriving during the release finds no segmenter.
    const ended = segmenter
    segmenter = null
    await ended?.release()
  },
}

onmessage = async ({ data }: MessageEvent<SegmenterRequest>) => {
  try {
    await ANSWERS[data.type](data as never)
  } catch (error) {
    post({ type: 'ERROR', error: messageOf(error) })
  }
}
