import { configure } from '@zip.js/zip.js/lib/zip-core-external.js'
import wasmURI from '@zip.js/zip.js/dist/zip-module.wasm?url'
import workerURI from '@zip.js/zip.js/dist/zip-web-worker.js?url'

// The page's policy allows no scripts but the app's own files.
configure({ baseURI: globalThis.location?.href, workerURI, wasmURI })

export {
  BlobReader,
  BlobWriter,
  ERR_HTTP_RANGE,
  HttpReader,
  Reader,
  ZipReader,
  ZipWriter,
} from '@zip.js/zip.js/lib/zip-core-external.js'
