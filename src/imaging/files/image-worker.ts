/*
 * Gives its importers one shared worker; bundlers find the script by the literal URL inside the
 * Worker call.
 */
import { WorkBeside } from 'src/core/loading/work-beside'
import type { ImageWork } from 'src/workers/image-work'

class ImageWorker extends WorkBeside<ImageWork> {
  protected open = () => new Worker(new URL('../../workers/image-worker.ts', import.meta.url), { type: 'module' })
}

export const imageWorker = new ImageWorker()
