/*
 * Plays what people do in the viewer against a simulated imaging toolkit and checks that marks
 * leave only once their author has decided about them. A TestViewer holds the whole setting, and
 * its `faults` list gathers what went wrong along the way, so most cases end by comparing it with
 * an empty list. Time is faked and moves on through `user.pass`, which is why many calls are
 * started with `void` and not awaited. The single cases come first; after them, random sequences
 * of the same kinds of acts are played from a seed and cut down to a short list when one fails.
 */
import { runInAction } from 'mobx'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { BaseStore } from 'src/core/base/base-store'
import { createDice } from 'src/core/test-dice'
import { TileName } from 'src/core/viewer/viewer-sources'
import { ViewerAction } from 'src/core/viewer/viewer-tools'
import type { ViewerCsSource } from './images/viewer-cs-source'
import { Chat, cornerstone, makeSeries, TestViewer, Wado } from './test-viewer'
import { SaveActionType as Answer } from './tools/viewer-cs-save'

// Vitest lifts these calls above the imports, so the factories import the test viewer themselves
// when they run.
vi.mock('src/imaging/pixels/toolkit', async () => (await import('./test-viewer')).cornerstone.toolkit)
vi.mock('src/imaging/pixels/sight', async () => (await import('./test-viewer')).cornerstone.sight)
vi.mock('src/imaging/pixels/tools', async () => (await import('./test-viewer')).cornerstone.tools)
vi.mock('src/imaging/pixels/looks', () => ({
  ...{
    goToImage: (viewport: { go(index: number): unknown }, index: number) => viewport.go(index),
    readView: () => null,
  },
  ...{ readLook: () => ({}), restoreLook() {} },
}))
vi.mock('src/imaging/pixels/view-actions', async () => ({ VIEW_ACTIONS: (await import('./test-viewer')).FIT }))
vi.mock('./sources/open-dicom', async () => ({ openDicom: (await import('./test-viewer')).openDicom }))
vi.mock('./tools/combined-screenshot', () => ({
  // `user` is read only when a screenshot is combined, so it is the viewer of the current test
  // although it is declared further down.
  combineScreenshots: async (shots: readonly Blob[]) => user.combineShots(shots),
}))
/**
 * Hoisted as well, because the mock factory below is lifted above ordinary constants and needs the
 * function to exist.
 */
const saveDownload = vi.hoisted(() => vi.fn())
vi.mock('src/storage/save-download', () => ({ saveDownload }))

const { Tile1, Tile2 } = TileName

let user: TestViewer
beforeEach(async () => {
  // Only the timers are faked; promises and microtasks run as usual.
  vi.useFakeTimers({ toFake: ['setTimeout', 'setInterval', 'clearTimeout', 'clearInterval'] })
  vi.spyOn(console, 'warn').mockReturnValue() // nothing here can draw thumbnails
  vi.spyOn(BaseStore, 'emitWarning').mockReturnValue()
  vi.spyOn(BaseStore, 'emitError').mockReturnValue()
  user = new TestViewer()
  saveDownload.mockImplementation(async (_: unknown, __: string, blob: Blob) => {
    // The viewer is kept from the start of the download: `play` may put another one into `user`
    // within the 500 ms, and a late picture must not be credited to that.
    const owner = user
    await new Promise(resolve => setTimeout(resolve, 500))
    if (!owner.isFull) owner.keepShot(blob, false)
    // False tells the caller that the picture was not stored, as happens when the device is full.
    return !owner.isFull
  })
  await user.open()
})
afterEach(() => {
  user.viewer.destroy()
  vi.useRealTimers()
})

const getQuestion = (tile = Tile1) => user.board._viewerCsSaveStore.oSaveActions.get(tile)
function answer(type: Answer, tile = Tile1) {
  // The test viewer has to hear of it before the callback runs, since the callback may take the
  // marks away.
  if (type === Answer.DoNotSave) user.letGo(tile)
  getQuestion(tile)!.cb(type)
}
const listShown = () => user.board.oSrcList.map(({ id }) => id)

/**
 * Two series are attached to a letter and the first is opened; the second is at hand for cases
 * that need another image.
 */
async function openLetter() {
  user.addSeries('a')
  user.addSeries('b')
  void user.viewer.viewDraft('blob:a')
  await user.pass(1000)
}

it('a series that gets more images stays until somebody has said what becomes of the marks on it, however much is written meanwhile', async () => {
  await openLetter()
  const mark = await user.draw(Tile1)
  // The same name again, so that the open series gets more images rather than a new one beside it.
  user.addSeries('a')
  await user.pass(4000)
  expect(getQuestion()).toMatchObject({ comesByItself: true })
  // Eight characters with a second after each: the mark has to outlast eight changes of the
  // letter.
  for (const letter of 'typed on') {
    user.write(letter)
    await user.pass(1000)
  }
  expect([cornerstone.marks.has(mark!), user.faults]).toEqual([true, []])
  const before = user.board.getSrcByTile(Tile1)!.store
  answer(Answer.AddImage)
  await user.pass(5000)
  expect([getQuestion(), user.faults]).toEqual([undefined, []])
  // Another store proves that the held-back update did go through once the question was answered.
  expect(user.board.getSrcByTile(Tile1)!.store).not.toBe(before)
})

it('while somebody is asked about an image, its film doesn’t run on', async () => {
  void user.viewer.view([makeSeries('film')], Chat)
  await user.pass(1000)
  await user.draw(Tile1)
  const viewport = user.getViewport(Tile1)!
  viewport._toolStore.toggleCinePlayTool()
  await user.pass(700)
  // Kept rather than awaited at once: closing waits for the answer that is only given below.
  const closing = user.board.closeViewerPanel()
  await user.pass(1700)
  answer(Answer.DownloadImage)
  await user.pass(1000)
  await closing
  expect([listShown(), user.faults]).toEqual([[], []])
})

it('in the second of two views that share a film, it stops for who draws', async () => {
  void user.viewer.view([makeSeries('heart', 'XA')], Chat)
  await user.pass(1000)
  // An XA series is split into its two views, hence two sources from one series.
  expect(user.board.oSrcList).toHaveLength(2)
  // Asked of the second tile, this may be the viewport of the first view, whose film both share.
  // Drawing then happens in a tile other than the one whose film is running.
  const { _toolStore: film } = (user.board.getSrcByTile(Tile2)!.store as ViewerCsSource).getFilm(Tile2)!
  film.toggleCinePlayTool()
  film.assignFpsToCinePlay(30)
  await user.pass(300)
  await user.draw(Tile2)
  expect(user.faults).toEqual([])
})

it('what somebody is drawing ends on its own image when they go to another one', async () => {
  void user.viewer.view([makeSeries('a')], Wado)
  await user.pass(1000)
  // The callback changes the image while the mark is still being drawn, not after it.
  await user.draw(Tile1, ({ updateStackIndex }) => void updateStackIndex(3))
  expect([user.getViewport(Tile1)!.oShownIndex, user.faults]).toEqual([3, []])
})

it('what is drawn while a picture is being stored is asked about', async () => {
  void user.viewer.view([makeSeries('a')], Wado)
  await user.pass(1000)
  const kept = await user.draw(Tile1)
  const moved = await user.draw(Tile1)
  void user.board.screenshots.takeScreenshotFromSubHeader()
  await user.pass(100)
  // Only 100 ms after the picture was begun, so the mark changes while the storing is under way
  // and the picture can't vouch for its new place.
  user.move(moved!)
  await user.pass(2000)
  void user.board.closeViewerPanel()
  await user.pass(100)
  expect(getQuestion()).toBeDefined()
  answer(Answer.DoNotSave)
  await user.pass(100)
  // The mark that wasn't moved goes as well: the answer not to save holds for the whole tile.
  expect([listShown(), cornerstone.marks.has(kept!), user.faults]).toEqual([[], false, []])
})

it.each([
  ['nothing', false],
  ['a part', true],
])(
  'a mark of which a picture shows %s does not count as kept; for the question, all of it is in sight',
  async (_, isSeen) => {
    void user.viewer.view([makeSeries('a')], Wado)
    await user.pass(1000)
    await user.draw(Tile1)
    // An entry in `away` puts the marks out of sight; its value says whether a part can still be
    // seen, which is what the two rows differ in.
    cornerstone.away.set(user.getViewport(Tile1)!.id, isSeen)
    void user.board.screenshots.takeScreenshotFromSubHeader()
    await user.pass(2000)
    void user.board.closeViewerPanel()
    await user.pass(100)
    answer(Answer.AddImage)
    await user.pass(2000)
    expect([listShown(), user.faults]).toEqual([[], []])
  },
)

it('a picture of the word that an image is damaged keeps no marks of the one before', async () => {
  void user.viewer.view([makeSeries('a')], Wado)
  await user.pass(1000)
  const viewport = user.getViewport(Tile1)!
  const damaged = viewport.renderer.imageIds[5]
  await user.draw(Tile1)
  cornerstone.refused.add(damaged)
  // Refusing alone would not do for an image that has been loaded already, so it is taken out of
  // the loaded ones too.
  cornerstone.loaded.delete(damaged)
  void viewport.updateStackIndex(5)
  await user.pass(100)
  void user.board.screenshots.takeScreenshotFromSubHeader()
  await user.pass(2000)
  void user.board.closeViewerPanel()
  await user.pass(100)
  // A picture was taken after the mark was drawn, yet it shows the damaged image, so the question
  // must still come.
  expect([getQuestion(), user.faults]).toEqual([expect.anything(), []])
})

it('who is asked about an image can keep it, also when its series gets in order meanwhile', async () => {
  void user.viewer.view([makeSeries('a')], Wado)
  await user.pass(1000)
  await user.draw(Tile1)
  void user.board.closeViewerPanel()
  await user.pass(100)
  const { renderer } = user.getViewport(Tile1)!
  // Turning the list round gives the drawn image another index while its question is open; the
  // answer must still find the right image.
  renderer.arrange(renderer.imageIds.toReversed())
  await user.pass(100)
  answer(Answer.AddImage)
  await user.pass(2000)
  expect([listShown(), user.faults]).toEqual([[], []])
})

it('a tile that is cut keeps its marks, wherever it comes back', async () => {
  await openLetter()
  const mark = await user.draw(Tile1)
  const tile = user.cut('a')
  await user.pass(5000)
  user.write(tile)
  await user.pass(5000)
  // Cutting and writing back puts series `a` behind `b`, and the mark has to survive both the gap
  // and the new place.
  expect([cornerstone.marks.has(mark!), listShown(), user.faults]).toEqual([true, ['blob:b', 'blob:a'], []])
})

it('an archive that refuses an image takes none away that are there', async () => {
  void user.viewer.view([makeSeries('a')], Wado)
  // A short wait on purpose, so that the case begins soon after opening and not after the usual
  // second.
  await user.pass(40)
  const viewport = user.getViewport(Tile1)!
  const { imageIds } = viewport.renderer
  cornerstone.refused.add(imageIds.at(-1)!)
  cornerstone.loaded.delete(imageIds.at(-1)!)
  await user.draw(Tile1)
  void viewport.updateStackIndex(5)
  await user.pass(100)
  // The failure belongs to the one image: its viewport is broken, while the source as a whole
  // reports no error.
  expect([viewport.cIsBroken, user.board.getSrcByTile(Tile1)!.store!.oError]).toEqual([true, false])
})

it('who has drawn on an image that doesn’t come back from its archive can leave it all the same', async () => {
  void user.viewer.view([makeSeries('a')], Wado)
  await user.pass(1000)
  const viewport = user.getViewport(Tile1)!
  const [first] = viewport.renderer.imageIds
  await user.draw(Tile1)
  void viewport.updateStackIndex(5)
  await user.pass(100)
  cornerstone.loaded.delete(first)
  // A hanging image neither arrives nor fails, so the question must not depend on its coming back.
  // The long wait below leaves room for the viewer to give up on it.
  cornerstone.hanging.add(first)
  void user.board.closeViewerPanel()
  await user.pass(20_000)
  expect(getQuestion()).toBeDefined()
  user.reset(Tile1)
  answer(Answer.DoNotSave)
  await user.pass(100)
  expect([listShown(), user.faults]).toEqual([[], []])
})

it('of several tiles, the one that is answered is no longer asked about', async () => {
  void user.viewer.view([makeSeries('a'), makeSeries('b')], Wado)
  await user.pass(500)
  await user.board.updateSelectedLayout(ViewerAction.LayoutTwoTiles)
  await user.pass(500)
  for (const tile of [Tile1, Tile2]) await user.draw(tile)
  void user.board.closeViewerPanel()
  await user.pass(100)
  answer(Answer.DoNotSave)
  await user.pass(100)
  // The first tile's question is gone and the second one's remains, so the answers are independent
  // of each other.
  expect([getQuestion(), getQuestion(Tile2)]).toEqual([undefined, expect.anything()])
})

it('a message that is deleted goes from the viewer, but not with what somebody has drawn', async () => {
  void user.viewer.view([makeSeries('a')], Chat)
  await user.pass(1000)
  await user.draw(Tile1)
  user.viewer.close()
  await user.pass(100)
  // The source is still listed although its message is gone; it leaves only after the answer
  // below.
  expect([listShown(), user.faults]).toEqual([['a'], []])
  answer(Answer.DownloadImage)
  await user.pass(1000)
  expect([listShown(), user.faults]).toEqual([[], []])
})

it('once a letter is emptied, no picture of its images is offered for the next one, which may be for somebody else', async () => {
  await openLetter()
  await user.draw(Tile1)
  void user.board.showInTile('blob:b')
  await user.pass(100)
  expect(getQuestion()!.actionTypes).toContain(Answer.AddImage)
  // Two separate actions, so that reactions see the empty letter in between. Put into one, they
  // would only see the text change.
  for (const text of ['', 'Dear Clara']) runInAction(() => (user.editor.oContent = text))
  // Adding to the letter is no longer among the choices, though it was before the letter was
  // emptied.
  expect(getQuestion()!.actionTypes).toEqual([Answer.DownloadImage, Answer.DoNotSave])
})

it('who comes back to their window sees all marks about which they are asked', async () => {
  void user.viewer.view([makeSeries('a')], Chat)
  await user.pass(1000)
  await user.draw(Tile1)
  cornerstone.away.set(user.getViewport(Tile1)!.id, true)
  user.leave()
  user.viewer.close()
  await user.pass(1000)
  user.isAway = false
  await user.pass(1000)
  // An empty `away` means that the marks have been brought back into sight for the question.
  expect([getQuestion(), cornerstone.away.size]).toEqual([expect.anything(), 0])
})

it('a picture for which somebody is asked shows all marks, also when the device was turned meanwhile', async () => {
  void user.viewer.view([makeSeries('a')], Chat)
  await user.pass(1000)
  await user.draw(Tile1)
  void user.board.closeViewerPanel()
  await user.pass(100)
  const viewport = user.getViewport(Tile1)!
  // Set after the question has come, so the view is moved away a second time and the resize has to
  // bring the marks back.
  cornerstone.away.set(viewport.id, true)
  viewport.makeResize()
  await user.pass(1000)
  answer(Answer.DownloadImage)
  await user.pass(1000)
  expect([listShown(), user.faults]).toEqual([[], []])
})

it('marks stay when the device has no room for their picture', async () => {
  void user.viewer.view([makeSeries('a')], Chat)
  await user.pass(1000)
  expect(user.board.cHasMarks).toBe(false)
  await user.draw(Tile1)
  expect(user.board.cHasMarks).toBe(true)
  void user.board.closeViewerPanel()
  await user.pass(100)
  user.isFull = true
  answer(Answer.DownloadImage)
  await user.pass(2000)
  // After the failed download the question is still there and no longer loading, so another answer
  // can be given.
  expect([getQuestion()?.loading, listShown(), user.faults]).toEqual([false, ['a'], []])
})

const TILES = [Tile1, Tile2, TileName.Tile3, TileName.Tile4]
const NAMES = ['a', 'b', 'c', 'd']
const LAYOUTS = [ViewerAction.LayoutOneTile, ViewerAction.LayoutTwoTiles, ViewerAction.LayoutFourTiles] as const
const PLACES = [Chat, Wado] as const
/** Undone by writing them again. */
let cutTiles: string[] = []
/**
 * Wraps round, so any whole number from 0 up picks an entry: 7 with four tiles gives index 3. An
 * empty list gives undefined, which callers have to rule out or catch.
 */
const pick = <T,>(list: readonly T[], number: number) => list[number % list.length]
const isFree = () => !user.board._viewerCsSaveStore.cSaving

/** What people do, each thing as often as it stands here; `a` and `b` say with what. None of it waits for an answer. */
const ACTS: Readonly<Record<string, readonly [often: number, act: (a: number, b: number) => unknown]>> = {
  // While somebody is asked, every image is covered.
  draw: [8, a => isFree() && user.draw(pick(TILES, a))],
  move: [3, a => isFree() && cornerstone.marks.size && user.move(pick([...cornerstone.marks.keys()], a))],
  go: [4, (a, b) => isFree() && user.getViewport(pick(TILES, a))?.updateStackIndex(b % 6)],
  lookAside: [2, (a, b) => isFree() && cornerstone.away.set(user.getViewport(pick(TILES, a))?.id ?? '', b % 2 > 0)],
  film: [2, a => isFree() && user.getViewport(pick(TILES, a))?._toolStore.toggleCinePlayTool()],
  reset: [1, a => isFree() && user.reset(pick(TILES, a))?.applyAction(ViewerAction.MiscReset)],
  answer: [8, (a, b) => answerAny(a, b)],
  open: [
    2,
    (a, b) =>
      user.viewer.view([makeSeries(pick(NAMES, a)), makeSeries(`${b % 2}`, b % 3 ? 'CT' : 'XA')], pick(PLACES, b)),
  ],
  openLetter: [4, a => user.viewer.viewDraft(`blob:${pick(NAMES, a)}`)],
  show: [4, (a, b) => user.board.oSrcList.length && user.board.showInTile(pick(listShown(), a), pick(TILES, b))],
  swap: [2, (a, b) => user.board.moveToTile(pick(TILES, a), pick(TILES, b))],
  layout: [3, a => user.board.updateSelectedLayout(pick(LAYOUTS, a))],
  close: [2, () => user.board.closeViewerPanel()],
  deleteMessage: [1, () => user.board.oPlace === Chat && user.viewer.close()],
  picture: [3, () => user.board.screenshots.takeScreenshotFromSubHeader()],
  pictures: [1, () => user.board.screenshots.takeScreenShotFromAllTiles()],
  write: [3, () => user.write('x')],
  attach: [4, a => user.addSeries(pick(NAMES, a))],
  cut: [2, a => cutTiles.push(user.cut(pick(NAMES, a)))],
  paste: [2, () => user.write(cutTiles.pop() ?? '')],
  send: [1, () => user.endLetter(true)],
  discard: [1, () => user.endLetter(false)],
  leave: [2, () => user.leave()],
  full: [1, a => void (user.isFull = a % 2 > 0)],
}
/**
 * Each name stands here as often as its act is to come up: `draw` fills 8 of the 66 places, `send`
 * one.
 */
const DECK = Object.entries(ACTS).flatMap(([name, [often]]) => Array<string>(often).fill(name))

function answerAny(a: number, b: number) {
  // Without an open question `pick` gives undefined, and the empty list keeps the destructuring
  // from throwing.
  const [tile, action] = pick([...user.board._viewerCsSaveStore.oSaveActions], a) ?? []
  // A question whose answer is being carried out is left alone, as its buttons would be.
  if (tile && action && !action.loading) answer(pick(action.actionTypes, b), tile)
}

type Step = { name: string; a: number; b: number; wait: number }

/** What is wrong when people do this, one thing after the other. */
async function play(steps: readonly Step[]): Promise<string[]> {
  // Each run starts afresh: the old viewer is closed and its timers are cleared, so nothing left
  // over from it can reach the new one.
  user.viewer.destroy()
  vi.clearAllTimers()
  user = new TestViewer()
  cutTiles = []
  await user.open()
  for (const name of ['a', 'b']) user.addSeries(name)
  for (const { name, a, b, wait } of steps) {
    // Messages are deleted from elsewhere, too.
    if (user.isAway && name !== 'deleteMessage') {
      // Any other act means that the person is back at their window, which takes a moment before
      // the act begins.
      user.isAway = false
      await user.pass(100)
    }
    const done = ACTS[name][1](a, b)
    // All other acts are left running, so the next step may overlap with them.
    if (name === 'draw') await done // nobody does anything else meanwhile, but a film may run
    await user.pass(wait)
    // What follows a fault would only add consequences of it.
    if (user.faults.length) break
  }
  return user.faults
}

async function examine(seed: number): Promise<string> {
  // All choices come from the seed, so a reported seed leads to the same steps again.
  const dice = createDice(seed)
  let steps = Array.from({ length: 40 }, () => ({
    ...{
      name: pick(DECK, dice(1000)),
      a: dice(1000),
      b: dice(1000),
      wait: pick([1, 20, 100, 400, 1000, 4000], dice(1000)),
    },
  }))
  // An opening step is put in front of the 40, so that there is something to act on from the
  // start; that makes 41.
  steps = [{ ...steps[0], name: pick(['open', 'openLetter'], dice(1000)), wait: 1000 }, ...steps]
  if (!(await play(steps)).length) return ''
  // Leaves out one step at a time and keeps the shorter list if it still fails. Going from the end
  // means that a removal doesn't shift the indices that are yet to be tried.
  for (let i = steps.length - 1; i >= 0; i--) {
    const fewer = steps.toSpliced(i, 1)
    if ((await play(fewer)).length) steps = fewer
  }
  // The last trial may have been one that passed, so the shortened list is played once more for
  // its own fault, which can differ from the first one found.
  const [fault] = await play(steps)
  return [`SEED=${seed} ${fault}`, ...steps.map(({ name, a, b, wait }) => `${name} ${a} ${b}, ${wait} ms`)].join('\n  ')
}

/** To try many orders: `ORDERS=2000 npx vitest run src/stores/viewer/marks-stay.test.tsx -t order`; `SEED` is the first one. */
const { ORDERS = '15', SEED = '0' } = process.env

it('in whatever order things are done, no mark goes without its author’s word, and no picture into another letter', async () => {
  vi.spyOn(console, 'error').mockReturnValue()
  const faults: string[] = []
  // With the defaults these are seeds 0 to 14. A failing seed doesn't end the loop, so the message
  // lists all that failed.
  for (let seed = Number(SEED); seed < Number(SEED) + Number(ORDERS); seed++) faults.push(await examine(seed))
  // Seeds without a fault gave an empty string and are filtered out; comparing text shows the
  // steps in the failure message.
  expect(faults.filter(Boolean).join('\n')).toBe('')
}, 600_000)
