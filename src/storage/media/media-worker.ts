import { WorkBeside } from 'src/core/loading/work-beside'
import type { MediaWork } from 'src/workers/media-work'

export class MediaWorker extends WorkBeside<MediaWork> {
  protected open = () => new Worker(new URL('../../workers/media-worker.ts', import.meta.url), { type: 'module' })
}
