import { actionBound, observableRef } from 'mobx'
import { BaseStore } from 'src/core/base/base-store'
import { bind, log } from 'src/core/base/decorators'
import { Environment } from 'src/core/environment/environment'
import { getOwnFilm, isOwnBackground, nameOwnBackground } from 'src/core/media/background-files'
import { JPEG_MIME } from 'src/core/media/file-types'
import { fitSize } from 'src/core/media/fit-size'
import type { VideoModificator } from 'src/core/media/video-modificator'
import { getFileSizeFromUrl } from 'src/storage/media/addresses'
import { createDrawing, toBlob } from 'src/storage/media/canvas'
import { createImageElementWithErrorHandling } from 'src/storage/media/pictures'
import { getVideoThumbnail } from 'src/storage/media/thumbnails'
import type { SessionStore } from '../session/session-store'
import { type BackgroundFiles, readCatalogue } from './background-catalogue'
import { fetchWithProgress } from './fetch-with-progress'

const MAX_WIDTH = 1920
const MAX_HEIGHT = 1080
const QUALITY = 0.9

export type Background = BackgroundFiles & {
  /** The address of the picture. */
  url: string
  isOwn: boolean
}

/** By which a choice names a background: the file that is shown behind the person. */
export const getSourceId = ({ film, picture }: BackgroundFiles) => film ?? picture

async function drawPicture(url: string): Promise<Blob | null> {
  const image = await createImageElementWithErrorHandling(url)
  if (!image?.naturalWidth) return null
  const { naturalWidth, naturalHeight } = image
  const isLarge = naturalWidth > MAX_WIDTH || naturalHeight > MAX_HEIGHT
  const size = isLarge
    ? fitSize(naturalWidth, naturalHeight, MAX_WIDTH, MAX_HEIGHT)
    : { width: naturalWidth, height: naturalHeight }
  const drawing = createDrawing(size.width, size.height, 'white')
  drawing?.context.drawImage(image, 0, 0, size.width, size.height)
  return drawing && toBlob(drawing.canvas, JPEG_MIME, QUALITY)
}

/** What somebody can have behind them: pictures and films of the settings folder, and their own. */
export class BackgroundsStore extends BaseStore {
  @observableRef accessor oCatalogue: readonly Background[] = []
  @observableRef accessor oOwn: readonly Background[] = []
  /** What is on its way, with the percentage that has arrived. */
  @observableRef accessor oFetched: { id: string; progress: number } | null = null
  /** The last choice wins, also over one that takes longer to arrive. */
  private wanted: unknown

  constructor(private readonly session: SessionStore) {
    super('Backgrounds')
  }

  private get files() {
    return this.session.db.files
  }

  @bind @log() async load() {
    const folder = `${Environment.settingsFolderUrl}backgrounds/`
    const [catalogue, own] = await Promise.all([readCatalogue(folder), this.readOwn()])
    this.setCatalogue(catalogue.map(item => ({ ...item, url: folder + item.picture, isOwn: false })))
    this.setOwn(own)
  }

  private async readOwn(): Promise<Background[]> {
    const names = (await this.files.getBackgroundNames()).filter(isOwnBackground)
    const urls = await Promise.all(names.map(name => this.files.getBackgroundUrl(name)))
    return names.flatMap((picture, i) =>
      urls[i] ? [{ picture, film: getOwnFilm(picture), url: urls[i], isOwn: true }] : [],
    )
  }

  /** Null: it could not be had, or something else was chosen meanwhile. */
  @bind @log() async choose(background: Background): Promise<VideoModificator | null> {
    const choice = Symbol('choice')
    this.wanted = choice
    const sourceId = getSourceId(background)
    const isThere = background.isOwn || (await this.fetchFiles(background, () => this.wanted === choice))
    const sourceUrl = isThere && (await this.files.getBackgroundUrl(sourceId))
    if (this.wanted !== choice) return null
    if (sourceUrl) return { type: 'BackgroundReplace', sourceId, sourceUrl, isVideo: Boolean(background.film) }
    BaseStore.emitError({ message: 'flash.errors.background_not_fetched' })
    return null
  }

  /** Something that needs no fetching was chosen. */
  @bind forgetChoice() {
    this.wanted = null
    this.setFetched(null)
  }

  /** The app keeps a copy: it is there without a connection, and nobody learns when it is used. */
  private async fetchFiles({ picture, film, url }: Background, isWanted: () => boolean): Promise<boolean> {
    const id = film ?? picture
    const folder = url.slice(0, -picture.length)
    try {
      for (const name of film ? [picture, film] : [picture]) {
        const file = await fetchWithProgress(folder + name, progress => isWanted() && this.setFetched({ id, progress }))
        if (await this.files.writeBackground(name, file)) return false
      }
      return true
    } catch (error) {
      console.warn('A background has not arrived', error)
      return false
    } finally {
      if (isWanted()) this.setFetched(null)
    }
  }

  /** Null: it can't be shown or stored, or something else was chosen meanwhile. */
  @bind @log() async add(file: File): Promise<Background | null> {
    this.forgetChoice()
    const choice = Symbol('choice')
    this.wanted = choice
    const isVideo = file.type.startsWith('video/')
    const address = URL.createObjectURL(file)
    try {
      const drawn = await (isVideo ? getVideoThumbnail(address) : drawPicture(address))
      if (!drawn) {
        BaseStore.emitError({ message: 'forms.errors.upload_file_error' })
        return null
      }
      const picture = nameOwnBackground(crypto.randomUUID(), isVideo)
      const film = getOwnFilm(picture)
      // The picture comes last: what is listed is whole.
      if (film && (await this.files.writeBackground(film, file))) return null
      if (await this.files.writeBackground(picture, drawn)) return null
      const url = await this.files.getBackgroundUrl(picture)
      if (!url) return null
      const added = { picture, film, url, isOwn: true }
      this.setOwn([...this.oOwn, added])
      return this.wanted === choice ? added : null
    } finally {
      URL.revokeObjectURL(address)
    }
  }

  @bind @log() async remove(background: Background) {
    this.setOwn(this.oOwn.filter(other => other !== background))
    for (const name of [background.picture, background.film]) if (name) await this.files.deleteBackground(name)
  }

  /** Addresses end with the page that made them. Whoever has lost their background is blurred in its place. */
  @bind @log() async renew(modificator: VideoModificator): Promise<VideoModificator> {
    if (modificator.type !== 'BackgroundReplace') return modificator
    const sourceUrl = await this.files.getBackgroundUrl(modificator.sourceId)
    const isThere = sourceUrl && (await getFileSizeFromUrl(sourceUrl))
    return isThere ? { ...modificator, sourceUrl } : { type: 'BackgroundBlur' }
  }

  @actionBound setCatalogue(value: readonly Background[]) {
    this.oCatalogue = value
  }
  @actionBound setOwn(value: readonly Background[]) {
    // A choice has an address of its own: nobody needs those of the tiles that are gone.
    for (const gone of this.oOwn) if (!value.includes(gone)) URL.revokeObjectURL(gone.url)
    this.oOwn = value
  }
  @actionBound setFetched(value: BackgroundsStore['oFetched']) {
    this.oFetched = value
  }
}
