/*
 * Plays Cornerstone, the editor and a user around a real ViewerStore, so that tests can find marks
 * that get lost. One shared object keeps marks and viewports in maps; TestViewer acts on them and
 * writes what goes wrong into `faults`. A mark may vanish without a fault once its id and version
 * are in `settled`, because a picture with it was kept or its author let it go. Tests await open()
 * first and then let time go by with pass(), which mounts new viewports and needs the fake timers
 * of vitest.
 */
import { observable, runInAction } from 'mobx'
import { vi } from 'vitest'
import { AttachmentType, DICOM_ZIP_MIME } from 'src/core/media/file-types'
import { BiPlaneImageType, TileName, ViewerSourceOrigin } from 'src/core/viewer/viewer-sources'
import type { FileInput } from '../editor/file-input'
import type { RootStore } from '../root-store'
import type { SessionStore } from '../session/session-store'
import type { CsRendererViewportStore } from './images/cs-renderer-viewport-store'
import { getImagingPart, type ViewerCsSource } from './images/viewer-cs-source'
import type { ViewerSource } from './sources/viewer-source'
import type { ViewerBoard } from './viewer-board'
import { ViewerStore } from './viewer-store'

type Listener = {
  onAdd(id: string, imageId: string): void
  onChange(id: string): void
  onRemove(id: string): void
}
/** `version`: how often somebody has moved it. */
type Mark = { imageId: string; version: number }
/**
 * What a picture would show: the letter it was taken in, and the marks with their versions as
 * describe() writes them.
 */
type Shot = { letter: number; marks: string[] }
/**
 * `shown` is the id of an image in `stack`, or empty until setStack() is called.
 */
type Viewport = { id: string; stack: readonly string[]; shown: string }

/**
 * A plain series has this many files with one image each; in a biplane series each file has this
 * many frames.
 */
const FRAMES = 6
/**
 * These waits run on the clock of the test, and they leave room for the user to do something in
 * between.
 */
const READING_MS = 5
const RESIZING_MS = 300
const SHOT_MS = 300
const STORING_MS = 500
const TILES = Object.values(TileName)
const LETTER = '<p>Dear Ben</p>'

/** What is drawn on images, and what each tile shows, as Cornerstone has them. */
class TestCornerstone {
  readonly marks = new Map<string, Mark>()
  readonly viewports = new Map<string, Viewport>()
  readonly listeners = new Map<string, Listener>()
  /** Images that an archive doesn't hand out any more. */
  readonly refused = new Set<string>()
  /** Images whose archive has begun to answer, and never ends. */
  readonly hanging = new Set<string>()
  /**
   * Filled when loadImage() ends well, emptied by freeImages().
   */
  readonly loaded = new Set<string>()
  /** Viewports on whose image somebody is drawing. */
  readonly inHand = new Set<string>()
  /** Viewports that show a part of the image without marks. */
  readonly away = new Map<string, boolean>()
  /**
   * Each TestViewer puts its own check here.
   */
  onRemove = (_id: string, _mark: Mark) => {}
  private files = 0

  readonly toolkit = {
    LOADING_AHEAD: 2,
    // A new id with each call: "image 0", then "image 1", whose frame 3 is "image 1-3".
    addFile: () => `image ${this.files++}`,
    getFrameId: (id: string, frame: number) => `${id}-${frame}`,
    hasRoom: () => true,
    isLoaded: (id: string) => this.loaded.has(id),
    loadImage: async (id: string) => {
      await new Promise(resolve => setTimeout(resolve, READING_MS))
      const { RefusedError } = await import('src/imaging/files/remote-image')
      // Looked up after the wait, so a test can still refuse an image while it is being read.
      if (this.refused.has(id)) throw new RefusedError('401')
      // Never ends, so the id stays out of `loaded` and the caller goes on waiting.
      if (this.hanging.has(id)) await new Promise(() => {})
      this.loaded.add(id)
    },
    freeImages: (ids: readonly string[]) => ids.forEach(id => this.loaded.delete(id)),
    removeFiles() {},
    resizeViewports: (onResized: () => void) => void setTimeout(onResized, RESIZING_MS),
    openViewport: (id: string, _: unknown, onDrawn: () => void) => {
      const viewport: Viewport = { id, stack: [], shown: '' }
      this.viewports.set(id, viewport)
      return {
        id,
        // Neither this nor setStack() reports a drawing; onDrawn follows from render() alone.
        go: async (index: number) => void (viewport.shown = viewport.stack[index]),
        async setStack(ids: readonly string[], index: number) {
          Object.assign(viewport, { stack: ids, shown: ids[index] })
        },
        getCornerstoneImage: () => ({ imageId: viewport.shown }),
        // Reported by a timer, not at once, so it arrives when the clock moves on.
        render: () => void setTimeout(onDrawn),
      }
    },
    drawAtOnce: (viewport: { render(): void }) => viewport.render(),
    closeViewport: (id: string) => void this.viewports.delete(id),
  }

  readonly sight = {
    readSight: (_: string, { id }: { id: string }) => {
      // A viewport outside `away` sees the whole image. Inside it, true means that some part is
      // seen and false that nothing is; in both cases the image is neither whole nor readable.
      const isWhole = !this.away.has(id)
      return { isSeen: this.away.get(id) ?? true, isWhole, isReadable: isWhole }
    },
    bringTextsBack() {},
  }

  readonly tools = {
    ImageTools: class {
      hold() {}
      private viewportId = ''
      use = ({ id }: { id: string }) => {
        this.viewportId = id
        return () => {}
      }
      stop() {
        // The mark is no longer in hand, so draw() doesn't count a change of image after this as a
        // fault.
        cornerstone.inHand.delete(this.viewportId)
      }
      hideMeasurements() {}
      destroy() {}
    },
    setAnnotationStyle() {},
    onAnnotationCompleted: () => () => {},
    findAnnotation: () => null,
    watchAnnotations: (viewportId: string, listener: Listener) => {
      this.listeners.set(viewportId, listener)
      return () => void this.listeners.delete(viewportId)
    },
    removeAnnotation: (id: string) => {
      // Read before it is deleted, since onRemove() needs the version.
      const mark = this.marks.get(id)
      this.marks.delete(id)
      // A copy, because a listener may sign off while it is being told.
      for (const { onRemove } of [...this.listeners.values()]) onRemove(id)
      if (mark) this.onRemove(id, mark)
    },
  }
}

/**
 * The viewport shows its whole image again, and with it the marks.
 */
export const FIT = { ZoomFitScreen: ({ id }: { id: string }) => cornerstone.away.delete(id) }

export const cornerstone = new TestCornerstone()

/**
 * "Mark 3, 1" is a mark that was moved once. It has to be in the map still.
 */
const describe = (id: string) => `${id}, ${cornerstone.marks.get(id)!.version}`

const describeSeries = (name: string, modality = 'CT') => ({
  ...{ patientName: 'Doe, John', modality, studyId: '1', seriesId: name, seriesNumber: '1', sopClassId: '' },
})

/** A series in a message or in an archive. */
export function makeSeries(id: string, modality?: string): ViewerSource {
  return {
    ...{ id, fileHash: id, name: id, size: 1, type: DICOM_ZIP_MIME, srcs: [`blob:${id}`], createdAt: 1 },
    ...{ attachmentType: AttachmentType.MedicalImage, isAudioRecordedInQuorl: false, audioHasThumb: false },
    dicomMetadata: describeSeries(id, modality) as unknown as ViewerSource['dicomMetadata'],
  }
}

/** Its two views were taken at the same time. */
const BIPLANE = 'XA'
/**
 * The image type doubles as the instance id, so A refers to B and B to A. Without a type the file
 * has no plane.
 */
const makeFile = (imageType?: BiPlaneImageType) => ({
  ...{ content: new Blob(), frames: FRAMES },
  ...(imageType && {
    plane: {
      ...{ imageType, sopInstanceId: imageType },
      referencedSopInstanceId: imageType === BiPlaneImageType.A ? BiPlaneImageType.B : BiPlaneImageType.A,
    },
  }),
})

export const openDicom = async (_: unknown, { dicomMetadata }: ViewerSource) => {
  const isBiplane = dicomMetadata?.modality === BIPLANE
  const files = isBiplane
    ? Object.values(BiPlaneImageType).map(makeFile)
    : Array.from({ length: FRAMES }, () => makeFile())
  // Only the files of a biplane series keep their 6 frames.
  for (const file of isBiplane ? [] : files) file.frames = 1
  return { files: files.map(({ content }) => content), arrange: async () => files }
}

/** A user who reads images, draws on them and writes a letter; and what must never happen to that. */
export class TestViewer {
  board!: ViewerBoard
  readonly viewer: ViewerStore
  readonly editor
  readonly faults: string[] = []
  /** Each change of it is a letter of its own. */
  letter = 0
  /**
   * While it is set, no picture can be stored and addNewScreenshot() answers null.
   */
  isFull = false
  isAway = false
  /** What its author let go, or what is in a picture that was kept. */
  private readonly settled = new Set<string>()
  /**
   * A picture finds its entry by its size: that of 1 byte is the first.
   */
  private readonly shots: Shot[] = []
  /**
   * What unmounts each viewport; a viewport that is a key here counts as mounted.
   */
  private readonly leavers = new Map<CsRendererViewportStore, () => void>()
  /**
   * Shared by marks, pictures and tiles, so a number isn't given twice.
   */
  private count = 0

  constructor() {
    const { sight, toolkit, tools } = cornerstone
    // Resets the shared object in place. Its own three parts are put back because those of the new
    // instance are bound to that instance and would call its empty onRemove().
    Object.assign(cornerstone, new TestCornerstone(), { sight, toolkit, tools })
    for (const map of [cornerstone.marks, cornerstone.viewports, cornerstone.listeners]) map.clear()
    cornerstone.onRemove = (id, { version }) => {
      // The version counts: if a picture was kept with "Mark 2, 0" and the mark was moved since,
      // then "Mark 2, 1" is lost.
      if (!this.settled.has(`${id}, ${version}`)) this.faults.push(`${id} is lost`)
    }
    const keep = async (blob: Blob) => {
      // Remembered, since the letter may be sent while the picture is being stored; it is then
      // turned down instead of landing in the next letter.
      const { letter } = this
      await new Promise(resolve => setTimeout(resolve, STORING_MS))
      if (this.isFull || letter !== this.letter) return null
      const name = `blob:picture ${this.count++}`
      this.keepShot(blob)
      return name
    }
    // Not deep, so only the replacing of a property is noticed. That is why addTile() sets a new
    // Map instead of changing the old one.
    this.editor = observable(
      {
        oContent: LETTER,
        updateContent() {},
        _editorFilesStore: {
          urlToFileInput: new Map<string, FileInput>(),
          addNewScreenshot: async (_id: string, _name: string, blob: Blob) => {
            const url = await keep(blob)
            if (url) this.addTile(url, 'image/gif')
            return url
          },
        },
        whileLoading: (work: (isOver: () => boolean) => unknown) => {
          const { letter } = this
          // True as soon as the letter in which the work began has ended.
          return work(() => letter !== this.letter)
        },
      },
      {},
      { deep: false },
    )
    const session = {
      ...{ editorStore: this.editor, db: { files: {} }, chatStore: {} },
      _root: { sessionsStore: {}, themeStore: { cPalettes: {} } },
      panelsStore: { isInSight: () => true, getComingWidth: () => 1500 },
      userSettingsStore: { oViewerModalityBinds: {} },
    } as unknown as SessionStore
    this.viewer = new ViewerStore(session._root as RootStore, session)
    // The viewer needs the session to be made, so the session learns of the viewer only
    // afterwards.
    Object.assign(session, { viewerStore: this.viewer })
    Object.assign(session._root, { sessionsStore: { cActiveSession: session } })
  }

  /**
   * `board` is undefined until this has ended.
   */
  async open() {
    // What is fetched later would take real time, which stands still.
    const parts = [
      getImagingPart(),
      import('src/imaging/pixels/series-picture'),
      import('src/imaging/files/series-files'),
    ]
    const [board] = await Promise.all([this.viewer.board.use(), this.viewer.tools.use(), ...parts])
    this.board = board
  }

  /** Another user of this device has the window. */
  leave() {
    // Keeps a pass() that is still under way from mounting anything again.
    this.isAway = true
    for (const leave of this.leavers.values()) leave()
    this.leavers.clear()
  }
  /** The page follows the stores. */
  private mount() {
    if (this.isAway) return
    for (const tile of TILES) {
      const store = this.board.getSrcByTile(tile)?.store as ViewerCsSource | null | undefined
      const viewport = store?.getViewportByTile?.(tile)
      if (!store || !viewport || this.leavers.has(viewport)) continue
      // Done once per viewport, as the check above skips those that are mounted.
      this.leavers.set(viewport, viewport.updateContainer({} as HTMLDivElement))
      store.registerControls(tile, { takeScreenshot: () => this.takeShot(viewport) })
    }
  }

  async pass(ms: number) {
    // 50 ms pass as 20, 20 and 10. Mounting comes before each step, so a viewport that appears in
    // one step is in the page at the next.
    for (let left = ms; left > 0; left -= 20) {
      this.mount()
      await vi.advanceTimersByTimeAsync(Math.min(left, 20))
    }
  }

  getViewport = (tile: TileName) =>
    this.board.getSrcByTile(tile)?.store?.getViewportByTile?.(tile) as CsRendererViewportStore | undefined

  private listMarks(viewport: CsRendererViewportStore) {
    if (cornerstone.away.has(viewport.id)) return []
    const shown = cornerstone.viewports.get(viewport.id)?.shown
    return [...cornerstone.marks].filter(([, { imageId }]) => imageId === shown).map(([id]) => describe(id))
  }

  private async takeShot(viewport: CsRendererViewportStore) {
    // The word that an image is damaged covers the one before.
    const marks = viewport.cIsBroken ? [] : this.listMarks(viewport)
    // The marks are noted now, though the picture is ready only 300 ms later: what is drawn or
    // moved in between is not in it.
    const blob = this.noteShot({ letter: this.letter, marks })
    await new Promise(resolve => setTimeout(resolve, SHOT_MS))
    return blob
  }

  /** Answers a picture that is told from the others by its size. */
  private noteShot = (shot: Shot) => new Blob(['x'.repeat(this.shots.push(shot))])

  /** Side by side in one picture. */
  combineShots(blobs: readonly Blob[]): Blob | null {
    // push() answers the new length, so the first picture has 1 byte and belongs to index 0.
    const shots = blobs.map(({ size }) => this.shots[size - 1])
    // The letter is that of the first picture, the marks are those of all. Without pictures there
    // is nothing to combine.
    return shots.length ? this.noteShot({ ...shots[0], marks: shots.flatMap(({ marks }) => marks) }) : null
  }

  /** A picture has got to where it was meant for. */
  keepShot({ size }: Blob, isInLetter = true) {
    const { letter, marks } = this.shots[size - 1]
    // A picture that is not meant for a letter may be kept at any time.
    if (isInLetter && letter !== this.letter) this.faults.push('A picture is in another letter')
    for (const mark of marks) this.settled.add(mark)
  }

  private addTile(url: string, mimeType: string, name = url) {
    const { _editorFilesStore: files } = this.editor
    const dicomMetadata = mimeType === DICOM_ZIP_MIME ? describeSeries(name) : undefined
    const file = { ...{ id: `${url} ${this.count++}`, name, size: 1, mimeType, thumb: null }, dicomMetadata }
    files.urlToFileInput = new Map(files.urlToFileInput).set(url, file as unknown as FileInput)
    // An address that is in the text already gets a new file but no second tile.
    if (!this.editor.oContent.includes(`"${url}"`)) this.write(`<span data-url="${url}"></span>`)
  }

  /** A series in the letter, or more images for one that is there. */
  addSeries(name: string) {
    this.addTile(`blob:${name}`, DICOM_ZIP_MIME, name)
    // Changes the text even if the tile was there before.
    this.write('.')
  }
  write(text: string) {
    runInAction(() => (this.editor.oContent += text))
  }
  /** Takes a tile out of the text; undone by writing what it answers. */
  cut(name: string): string {
    // Has to match what addTile() writes, or nothing is taken out. The file stays in the map, so
    // writing the tile back is enough to undo it.
    const tile = `<span data-url="blob:${name}"></span>`
    runInAction(() => (this.editor.oContent = this.editor.oContent.replace(tile, '')))
    return tile
  }

  /** Somebody presses "send", or "delete everything". */
  async endLetter(isSent: boolean): Promise<boolean> {
    // The letter and its number stay as they are if the viewer doesn't let the draft go.
    if (!(await this.viewer.leaveDraft(isSent))) return false
    await new Promise(resolve => setTimeout(resolve, STORING_MS))
    // Counted before the text changes, so that work begun in this letter already finds itself over
    // when others react to the change.
    this.letter++
    // Emptied and filled again in two separate actions, so whoever follows the text sees an empty
    // letter in between.
    runInAction(() => (this.editor.oContent = ''))
    this.editor._editorFilesStore.urlToFileInput = new Map()
    runInAction(() => (this.editor.oContent = LETTER))
    return true
  }

  /** Answers its name; it takes a while to be drawn, while the image has to stand still. */
  async draw(tile: TileName, meanwhile?: (viewport: CsRendererViewportStore) => void): Promise<string | null> {
    const viewport = this.getViewport(tile)
    const shown = viewport && cornerstone.viewports.get(viewport.id)?.shown
    // Nothing can be drawn where no image is shown yet.
    if (!viewport || !shown || viewport.oShownIndex === null) return null
    const id = `Mark ${this.count++}`
    cornerstone.marks.set(id, { imageId: shown, version: 0 })
    cornerstone.listeners.get(viewport.id)!.onAdd(id, shown)
    // In hand for 200 ms; `meanwhile` is called halfway.
    cornerstone.inHand.add(viewport.id)
    await this.pass(100)
    if (meanwhile) meanwhile(viewport)
    await this.pass(100)
    // The image may change only after the tools were stopped, which takes the viewport out of
    // `inHand`. Otherwise the drawing would go on over another image.
    const isElsewhere = cornerstone.viewports.get(viewport.id)?.shown !== shown
    if (isElsewhere && cornerstone.inHand.has(viewport.id)) this.faults.push(`${id} lies on two images`)
    cornerstone.inHand.delete(viewport.id)
    return id
  }
  move(id: string) {
    const mark = cornerstone.marks.get(id)
    if (!mark) return
    // With a new version it is no longer settled: a picture taken before shows it in its old
    // place.
    cornerstone.marks.set(id, { ...mark, version: mark.version + 1 })
    for (const { onChange } of cornerstone.listeners.values()) onChange(id)
  }
  /** Its author wants none of what stands on the image in a tile. */
  letGo(tile: TileName) {
    const viewport = this.getViewport(tile)
    // Only marks that can be seen count: a viewport in `away` lists none.
    for (const mark of viewport ? this.listMarks(viewport) : []) this.settled.add(mark)
  }
  /** Space on an image takes all marks of its series. */
  reset(tile: TileName) {
    const viewport = this.getViewport(tile)
    // Settles them in their present version and removes nothing itself. Each id has to be in
    // `marks` still, as describe() reads its version.
    for (const id of viewport?.oAnnotations.keys() ?? []) this.settled.add(describe(id))
    return viewport
  }
}

export const { Chat, Wado } = ViewerSourceOrigin
