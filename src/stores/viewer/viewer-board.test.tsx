/*
 * Checks a real ViewerBoard against a fake session: which sources the tiles show, how arriving
 * files reach them, and who gives back object addresses. ReceivingFiles is real too and is driven
 * by hand, while the `stored` map plays the database that the board asks once a file has come. For
 * messages being written, the tests change the observable oContent and watch the board follow.
 * Many expectations come right after an unawaited call, so they also hold the board to changing
 * its list and tiles before it first waits.
 */
import { observable, runInAction } from 'mobx'
import { beforeEach, expect, it, vi } from 'vitest'
import { AttachmentType } from 'src/core/media/file-types'
import { BiPlaneImageType, TileName, ViewerSourceOrigin, ViewMode } from 'src/core/viewer/viewer-sources'
import { ViewerAction } from 'src/core/viewer/viewer-tools'
import type { SessionStore } from '../session/session-store'
import { ReceivingFiles } from './sources/receiving-files'
import type { ViewerSource } from './sources/viewer-source'
import { ViewerBoard } from './viewer-board'

const { Tile1, Tile2, Tile3 } = TileName
const MIB = 1024 ** 2

const makeSource = (id: string, url = `blob:${id}`): ViewerSource => ({
  ...{ id, fileHash: `hash of ${id}`, name: id, size: 2.5 * MIB, type: 'image/gif', srcs: [url], createdAt: 1 },
  ...{ attachmentType: AttachmentType.Image, isAudioRecordedInQuorl: false, audioHasThumb: false },
})

let board: ViewerBoard
let receiving: ReceivingFiles
/**
 * Addresses by id. The fake File.read gives the id back as the hash, and getFileUrl looks that up
 * here; this is not the "hash of …" by which ReceivingFiles knows a file.
 */
let stored: Map<string, string>
let editor: { oContent: string; _editorFilesStore: { urlToFileInput: Map<string, object> } }
/**
 * Only watched, not replaced: the calls tell which addresses the board has given up.
 */
const revoke = vi.spyOn(URL, 'revokeObjectURL')
const showPanel = vi.fn()
const saveFile = vi.fn()
const emptyDraft = { oContent: '', _editorFilesStore: { urlToFileInput: new Map() } }

beforeEach(() => {
  vi.clearAllMocks()
  stored = new Map()
  // A new observable copy for each test, so oContent starts from the draft's initial text again.
  // Shallow, so the files store inside stays a plain object.
  editor = observable(emptyDraft, {}, { deep: false })
  receiving = new ReceivingFiles()
  const session = {
    db: {
      File: { read: { single: async (id: string) => ({ id, dir: stored.has(id) ? 'day' : '', hash: id, thumb: 0 }) } },
      files: { getFileUrl: async (_: string, hash: string) => stored.get(hash) },
      uncheckedFiles: { findDir: async ({ dir }: { dir: string }) => dir },
    },
    editorStore: editor,
    chatStore: { _chatFileSaveStore: { saveFile } },
    _root: { sessionsStore: {} },
    panelsStore: {
      // The panel is out of sight from the start, so opening something has to call showPanel.
      isInSight: () => false,
      showPanel,
      oVisiblePanels: new Set(),
      cAvailableSlots: 1,
      getComingWidth: () => 900,
    },
    userSettingsStore: { oViewerOpenFullscreen: false },
  }
  board = new ViewerBoard(session as unknown as SessionStore, receiving)
})

/**
 * One source for each letter: "abc" opens a, b and c.
 */
const view = (ids: string, activeId?: string) =>
  void board.view(
    Array.from(ids, id => makeSource(id)),
    ViewerSourceOrigin.Chat,
    activeId,
  )

it('a file that arrives appears in every tile that waits for it', async () => {
  void board.view([makeSource('a', ''), makeSource('b')], ViewerSourceOrigin.Chat, 'a')
  void board.updateSelectedLayout(ViewerAction.LayoutFourTiles)
  void board.showInTile('a', Tile3)
  const wanted = new Set(['hash of a'])
  const getProgress = () => board.getProgress(board.getSrcById('a')!)
  expect(getProgress()).toBeNull()
  receiving.handleFilesReceivingStarted(wanted)
  receiving.handleFileSegmentReceived('hash of a', 1)
  // Two thirds: 2.5 MiB fills two whole segments of one MiB and begins a third, and index 1,
  // counted from 0, is the second of the three.
  expect(getProgress()).toBeCloseTo(66.67)

  // Must be stored before the arrival is announced, because that is when the board looks up the
  // address.
  stored.set('a', 'blob:arrived')
  receiving.handleFileReceived('hash of a')
  await vi.waitFor(() => expect(board.getSrcById('a')!.srcs).toEqual(['blob:arrived']))
  expect(getProgress()).toBeNull()
  // Both tiles that show the source get the address, not just the active one.
  for (const tile of [Tile1, Tile3]) expect(board.getSrcByTile(tile)!.store).toMatchObject({ oUrl: 'blob:arrived' })
})

it('a file that arrives for a message that is no longer looked at leaves no address behind', async () => {
  void board.view([makeSource('a', '')], ViewerSourceOrigin.Chat)
  stored.set('a', 'blob:late')
  receiving.handleFileReceived('hash of a')
  // Nothing has been awaited since the arrival, so the lookup is still running when the list is
  // replaced. Its address then belongs to no source, and has to be revoked.
  view('b')
  await vi.waitFor(() => expect(revoke).toHaveBeenCalledWith('blob:late'))
  expect(board.oSrcList.map(({ id }) => id)).toEqual(['b'])
})

it('two devices bring one file: the progress ends with the last of them', () => {
  const [first, second] = [new Set(['x', 'y']), new Set(['x'])]
  receiving.handleFilesReceivingStarted(first)
  receiving.handleFilesReceivingStarted(second)
  first.delete('x') // as it does when one has come
  // The set is read as it is now. The first device has only y left, so y goes, while x stays
  // because the second one still brings it.
  receiving.handleFilesReceivingStopped(first)
  expect([...receiving.oSegments.keys()]).toEqual(['x'])
  receiving.handleFilesReceivingStopped(second)
  expect(receiving.oSegments.size).toBe(0)
})

it('what is opened again only becomes active where it is in sight', () => {
  view('abc', 'a')
  void board.updateSelectedLayout(ViewerAction.LayoutTwoTiles)
  board.openExistingSrc('b')
  expect(board.oTiles).toEqual({ sources: { [Tile1]: 'a', [Tile2]: 'b' }, active: Tile2 })
  // Tile2 became active with b, so c takes its place there, and Tile1 keeps a.
  board.openExistingSrc('c')
  expect(board.oTiles.sources).toEqual({ [Tile1]: 'a', [Tile2]: 'c' })
})

it('another message begins with the one file that was pressed', () => {
  view('abc', 'a')
  void board.updateSelectedLayout(ViewerAction.LayoutFourTiles)
  view('de', 'd')
  // The four tiles of the message before are not carried over, and e is listed without being
  // shown.
  expect([board.cTileGrid.count, board.oTiles.sources]).toEqual([1, { [Tile1]: 'd' }])
})

it('an unknown file leaves the tiles empty, and the strip is there to choose from', () => {
  // No source has the id x, so no tile is filled, not even with the first file.
  view('ab', 'x')
  expect([board.cOrder, board.oTiles.sources]).toEqual([['a', 'b'], {}])
  expect(showPanel).toHaveBeenCalled()
})

it('closing gives back the addresses of the chat’s files', () => {
  view('ab')
  board.close()
  // Sorted, because the order in which they are revoked doesn't matter.
  expect(revoke.mock.calls.flat().sort()).toEqual(['blob:a', 'blob:b'])
  expect(board.oSrcList).toEqual([])
})

it('of two views that came in one file, that file is saved, and nothing is left of its picture', async () => {
  for (const kind of ['warn', 'error'] as const) vi.spyOn(console, kind).mockReturnValue() // nothing here can draw them
  const whole = { ...makeSource('a'), thumbSrc: 'blob:thumbnail' }
  void board.view([whole], ViewerSourceOrigin.Chat)
  const files = Object.values(BiPlaneImageType).map(imageType => ({
    ...{ content: new Blob(), frames: 1 },
    plane: { imageType, sopInstanceId: imageType, referencedSopInstanceId: 'other' },
  }))
  // The source a gives way to one source for each part, and its thumbnail, which showed the whole,
  // is revoked.
  board.splitSeries('a', files)
  expect(revoke).toHaveBeenCalledWith('blob:thumbnail')
  for (const { id } of board.oSrcList) await board.saveFile(id)
  // As many saves as parts, each with the id of the file that came, for the parts have ids of
  // their own in the list.
  expect(saveFile.mock.calls.flat()).toEqual(files.map(() => expect.objectContaining({ id: 'a' })))
})

it('a message being written keeps its addresses, and the viewer closes when it is sent', () => {
  editor.oContent = '<span data-url="blob:a"></span>'
  void board.view([makeSource('blob:a', 'blob:a')], ViewerSourceOrigin.Editor)
  // The reaction runs when the action ends, so the list is already empty on the next line. Nothing
  // is revoked, unlike for chat files, because the draft may still use its addresses.
  runInAction(() => (editor.oContent = ''))
  expect(board.oSrcList).toEqual([])
  expect(revoke).not.toHaveBeenCalled()
})

it('the viewer follows the tiles of a message being written', async () => {
  const file = { name: 'n', size: 1, mimeType: 'image/png', thumb: null }
  // c is known to the editor before it appears in the text, so that the board can make a source
  // out of it.
  editor._editorFilesStore.urlToFileInput = new Map(['a', 'b', 'c'].map(id => [id, file]))
  editor.oContent = '<span data-url="a"></span><span data-url="b"></span>'
  void board.view([makeSource('a', 'a'), makeSource('b', 'b')], ViewerSourceOrigin.Editor, 'a')
  const kept = board.getSrcById('b')
  runInAction(() => (editor.oContent = '<span data-url="c"></span><span data-url="b"></span>'))
  // The order is that of the text, not that in which the files were added, so c comes before b.
  await vi.waitFor(() => expect(board.cOrder).toEqual(['c', 'b']))
  // The very same object, so whatever b had loaded or set is not lost when its neighbours change.
  expect(board.getSrcById('b')).toBe(kept)
  // The only filled tile showed a, which has left the text; no other file moves up into it.
  expect(board.oTiles.sources).toEqual({})
})

it('“show anyway” shows any file as a text', async () => {
  view('a')
  await board.showAnyway('a')
  // The type is image/gif, yet the source turns to text. No blob stands behind its address, so
  // reading it fails, and the error shows up in the store.
  expect(board.getSrcById('a')).toMatchObject({ viewMode: ViewMode.Text, store: { oError: true } })
})
