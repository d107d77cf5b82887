/*
 * Puts the media, archive and file services on a page's global object, where code evaluated by
 * tests finds them as `media`.
 */
import { appDebug } from 'src/core/base/debug'
import { FILE_CHUNK_SIZE } from 'src/core/media/file-types'
import { AppFiles, createFilesApi } from 'src/storage/files-api'
import { MediaService } from 'src/storage/media-service'
import { ZipService } from 'src/storage/zip-service'

const media = { MediaService, ZipService, FILE_CHUNK_SIZE, AppFiles, createFilesApi, appDebug }
export type Media = typeof media

Object.assign(globalThis, { media })
