import { appDebug, DebugSection, RAM } from 'src/core/base/debug'
import { stampTime } from './debug-logs'

const describe = (object: Blob | MediaSource) => ({
  time: stampTime(),
  desc: 'type' in object ? object.type : '',
  size: 'size' in object ? object.size : object.duration,
})

/** Follows which addresses of objects are never given back. Once, for the rest of the run. */
export function watchObjectUrls() {
  const { createObjectURL, revokeObjectURL } = URL
  URL.createObjectURL = object => {
    const url = createObjectURL.call(URL, object)
    RAM.OBJECT_URLS.add(url)
    appDebug[DebugSection.ObjectUrls]?.({ url, info: describe(object) })
    return url
  }
  URL.revokeObjectURL = url => {
    revokeObjectURL.call(URL, url)
    RAM.OBJECT_URLS.delete(url)
    appDebug[DebugSection.ObjectUrls]?.({ url })
  }
}
