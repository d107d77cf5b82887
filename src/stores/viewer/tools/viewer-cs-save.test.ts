/*
 * Puts the questions about unsaved marks through a real ViewerBoard, with a fake session and fake
 * images in place of the rendering. A test opens sources with show, starts something that would
 * take marks away, and answers through the cb of the entry in oSaveActions. An answer that keeps
 * the marks takes a picture and hands it to the mocked files store of the editor; on success
 * resetActionsLog turns the marks of that image to saved, and the next image is asked about.
 * Pictures taken through board.screenshots settle marks in the same way, without a question.
 */
import { observable } from 'mobx'
import { beforeEach, expect, it, onTestFinished, vi } from 'vitest'
import { BaseStore } from 'src/core/base/base-store'
import { AttachmentType } from 'src/core/media/file-types'
import { TileName, ViewerSourceOrigin } from 'src/core/viewer/viewer-sources'
import { ViewerAction } from 'src/core/viewer/viewer-tools'
import type { SessionStore } from '../../session/session-store'
import { ReceivingFiles } from '../sources/receiving-files'
import type { ActionsLog } from '../images/cs-renderer-viewport-store'
import type { MarkedImage } from '../sources/viewer-source'
import { ViewerBoard } from '../viewer-board'
import { SaveActionType as Answer } from './viewer-cs-save'

const { Tile1, Tile2 } = TileName

const addNewScreenshot = vi.fn()
const replaceImageFile = vi.fn()
vi.spyOn(URL, 'createObjectURL').mockReturnValue('blob:x')
/**
 * vi.mock is moved above the imports, so the function that its factory hands out must be hoisted
 * too.
 */
const combineScreenshots = vi.hoisted(() => vi.fn())
vi.mock('./combined-screenshot', () => ({ combineScreenshots }))
vi.mock('src/core/addresses/download-url', () => ({ downloadUrl: () => undefined }))

let board: ViewerBoard
/**
 * Read anew whenever isOver is called, so a test can let the message go while a picture is being
 * drawn.
 */
let isLetterGone = false
beforeEach(() => {
  vi.clearAllMocks()
  isLetterGone = false
  addNewScreenshot.mockResolvedValue('tile')
  // The editor store is observable but shallow, so the mocks and the Map stay the very objects
  // that the tests look at.
  const session = {
    editorStore: observable(
      {
        oContent: '',
        _editorFilesStore: { addNewScreenshot, replaceImageFile, urlToFileInput: new Map() },
        whileLoading: (work: (isOver: () => boolean) => unknown) => work(() => isLetterGone),
      },
      {},
      { deep: false },
    ),
    db: { files: {} },
    _root: { sessionsStore: {}, themeStore: { cPalettes: {} } },
    panelsStore: { isInSight: () => true, getComingWidth: () => 900 },
    userSettingsStore: {},
  }
  board = new ViewerBoard(session as unknown as SessionStore, new ReceivingFiles())
})

/** Marks on the images 5 and 2, and one that has been kept; `seen`: what the tile has shown. */
function makeImage(): MarkedImage & { seen: number[] } {
  const seen: number[] = []
  const marks = [5, 2, 5].map((stackIndex, i) => [`mark ${i}`, { stackIndex, saved: false }] as const)
  // The saved mark lies on the lowest index on purpose: a search that ignored `saved` would begin
  // with image 1 instead of 2.
  let oAnnotations = new Map([...marks, ['kept', { stackIndex: 1, saved: true }]])
  // Only marks whose ids are in the log become saved. The log of image 2 holds just "mark 1", so
  // "mark 0" and "mark 2" on image 5 still have to be asked about.
  const settle = (log: ActionsLog) => {
    oAnnotations = new Map(
      [...oAnnotations].map(([id, mark]) => [id, log.marks.has(id) ? { ...mark, saved: true } : mark]),
    )
  }
  const readActionsLog = (index: number): ActionsLog => {
    const drawn = [...oAnnotations].filter(([, { stackIndex }]) => stackIndex === index)
    return { index, view: null, marks: new Map(drawn) }
  }
  return {
    ...{ seen, oMadeInvert: false, oMadeWindowLevelChange: false, resetActionsLog: vi.fn(settle) },
    // Must be a getter, because settle puts a new Map in place of the old one. A copied property
    // would go on showing unsaved marks, and the same question would come back after every answer.
    get oAnnotations() {
      return oAnnotations
    },
    get oShownIndex() {
      return seen.at(-1) ?? 0
    },
    // The release with null at the end of a question is not recorded, so the last image stays the
    // shown one and `seen` lists just what was brought into sight.
    async hold(index) {
      if (index !== null) seen.push(index)
    },
    // Held and seen index are the same here, so handleResult takes the picture instead of giving
    // up on an image that is out of sight.
    readHeldActions: () => readActionsLog(seen.at(-1) ?? 0),
    readSeenActions: () => readActionsLog(seen.at(-1) ?? 0),
  }
}
const ofImage = (index: number) => expect.objectContaining({ index })

function show(place: ViewerSourceOrigin, images: Record<string, MarkedImage | undefined>) {
  const sources = Object.keys(images).map(id => ({
    ...{ id, name: id, size: 1, type: 'image/gif', srcs: [`blob:${id}`], createdAt: 1 },
    ...{ attachmentType: AttachmentType.Image, isAudioRecordedInQuorl: false, audioHasThumb: false },
  }))
  // Not awaited: the stores are needed right below, so the list must be filled before view first
  // waits for anything.
  void board.view(sources, place)
  for (const [id, image] of Object.entries(images)) {
    // The tile is ignored, so a source has the same image wherever it is shown. Without an image
    // the viewport is null, and findChanged finds nothing to ask about.
    Object.assign(board.getSrcById(id)!.store!, {
      getViewportByTile: () => image ?? null,
      takeScreenshot: async () => new Blob(['picture']),
    })
  }
}

const getQuestion = (tile = Tile1) => board._viewerCsSaveStore.oSaveActions.get(tile)
/**
 * Waits out both other states: loading is undefined before there is a question, and true while an
 * answer is being carried out.
 */
const waitForQuestion = () => vi.waitFor(() => expect(getQuestion()?.loading).toBe(false))

it('each marked image is asked about while it is in sight, and only then the next file comes', async () => {
  const image = makeImage()
  show(ViewerSourceOrigin.Wado, { a: image, b: undefined })
  const moving = board.showInTile('b')
  await waitForQuestion()
  // The lowest unsaved index comes first, 2 out of 5, 2 and 5, and the tile still shows the old
  // file.
  expect([image.seen, board.oTiles.sources[Tile1]]).toEqual([[2], 'a'])
  expect(getQuestion()!.actionTypes).toEqual([Answer.AddImage, Answer.DownloadImage, Answer.DoNotSave])
  getQuestion()!.cb(Answer.AddImage)
  await vi.waitFor(() => expect(image.seen).toEqual([2, 5]))
  expect(addNewScreenshot).toHaveBeenCalledWith(
    expect.any(String),
    expect.stringMatching(/\.jpg$/),
    expect.any(Blob),
    'a',
  )
  expect(image.resetActionsLog).toHaveBeenCalledWith(ofImage(2))
  // Settles both marks on image 5 at once. Nothing unsaved is left, so the loop over the tile ends
  // and the move goes ahead.
  getQuestion()!.cb(Answer.DoNotSave)
  expect(await moving).toBe(true)
  expect([board.oTiles.sources[Tile1], board._viewerCsSaveStore.cSaving]).toEqual(['b', false])
})

it('nothing is asked where no mark would go', async () => {
  show(ViewerSourceOrigin.Chat, { a: makeImage(), b: undefined })
  await board.updateSelectedLayout(ViewerAction.LayoutTwoTiles)
  // Tile1 goes on showing the marks. Nobody answers in this test, so a question would keep this
  // call from finishing.
  await board.showInTile('a', Tile2)
  expect(board.oTiles.sources).toEqual({ [Tile1]: 'a', [Tile2]: 'a' })
})

it('while somebody is asked, nothing else can take the marks away', async () => {
  const warn = vi.spyOn(BaseStore, 'emitWarning').mockReturnValue()
  show(ViewerSourceOrigin.Chat, { a: makeImage(), b: undefined })
  const closing = board.closeViewerPanel()
  await waitForQuestion()
  // AddImage is left out, as listAnswers does when the message takes no more pictures.
  expect(getQuestion()!.actionTypes).toEqual([Answer.DownloadImage, Answer.DoNotSave])
  // cSaving is still set, so askAboutAll warns and gives false at once instead of opening a second
  // question.
  expect(await board.showInTile('b')).toBe(false)
  expect(warn).toHaveBeenCalledWith({ message: 'content.descriptions.viewer_changes_unsaved', flash: true })
  expect(await board.view([], ViewerSourceOrigin.Chat)).toBe(false)
  board.close() // the message that it belongs to was deleted
  await closing
  expect([board.oSrcList, board._viewerCsSaveStore.cSaving]).toEqual([[], false])
})

it('marks that could not be kept are asked about again', async () => {
  const image = makeImage()
  show(ViewerSourceOrigin.Wado, { a: image, b: undefined })
  void board.showInTile('b')
  await waitForQuestion()
  // Null from the files store makes addNewScreenshot give false, and startSave asks again within
  // the same promise. The image is not held a second time, so `seen` stays [2].
  addNewScreenshot.mockResolvedValueOnce(null)
  getQuestion()!.cb(Answer.AddImage)
  // Holds without waiting, for the action is replaced by a loading one before cb returns.
  expect(getQuestion()!.loading).toBe(true)
  await waitForQuestion()
  expect([image.seen, board.oTiles.sources[Tile1]]).toEqual([[2], 'a'])
})

it('a picture of an image belongs to that image, whatever the tile shows by the time that it is kept', async () => {
  const image = makeImage()
  show(ViewerSourceOrigin.Wado, { a: image, b: undefined })
  await image.hold(5)
  // The log was read before the picture was drawn, so moving to image 2 and to another tile while
  // it is being stored must not change which marks are settled.
  addNewScreenshot.mockImplementationOnce(async () => {
    await image.hold(2)
    board.setActiveTile(Tile2)
    return 'tile'
  })
  await board.screenshots.takeScreenshotFromSubHeader()
  expect(image.resetActionsLog).toHaveBeenCalledExactlyOnceWith(ofImage(5))
})

it('a picture goes into no other message than the one that was there when it was taken', async () => {
  const report = vi.spyOn(BaseStore, 'emitError').mockReturnValue()
  const image = makeImage()
  show(ViewerSourceOrigin.Wado, { a: image })
  board.getSrcById('a')!.store!.takeScreenshot = async () => {
    // The message goes after the press but before the picture is there: bring then reports it as
    // late and calls no put, so the marks stay unsaved.
    isLetterGone = true
    return new Blob(['picture'])
  }
  await board.screenshots.takeScreenshotFromSubHeader()
  expect([addNewScreenshot, image.resetActionsLog].map(call => vi.mocked(call).mock.calls)).toEqual([[], []])
  expect(report).toHaveBeenCalledOnce()
})

it('a picture of all tiles keeps the marks of the active one', async () => {
  combineScreenshots.mockResolvedValueOnce(new Blob(['pictures']))
  const [image, other] = [makeImage(), makeImage()]
  show(ViewerSourceOrigin.Wado, { a: image, b: other })
  await board.updateSelectedLayout(ViewerAction.LayoutTwoTiles)
  await image.hold(5)
  await board.screenshots.takeScreenShotFromAllTiles()
  // A combined picture has no source and carries only the log of the active tile's image, here the
  // one read at index 5.
  expect(image.resetActionsLog).toHaveBeenCalledExactlyOnceWith(ofImage(5))
  expect(other.resetActionsLog).not.toHaveBeenCalled()
})

it('a picture never takes the place of another one that was opened while somebody was asked', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout'] }) // the message, which has no tiles here, is not followed
  // Restored even when an expectation fails, so that no later test runs on fake timers.
  onTestFinished(() => void vi.useRealTimers())
  board._session.editorStore.oContent = 'a, b'
  show(ViewerSourceOrigin.Editor, { a: undefined, b: undefined })
  await board.screenshots.takeScreenshotFromSubHeader()
  await board.showInTile('b')
  await board.screenshots.resolvePendingScreenshotSelection(true)
  // The pending picture remembers its own source, so "a" is replaced although the tile shows "b".
  // The mock gives no result, so replaceScreenshot ends before it settles marks or follows the
  // draft.
  expect(replaceImageFile).toHaveBeenCalledExactlyOnceWith('a', 'a', expect.any(Blob))
})
