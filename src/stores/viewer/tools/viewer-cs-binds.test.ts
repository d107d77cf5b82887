import { observable, runInAction } from 'mobx'
import { expect, test, vi } from 'vitest'
import { Modality } from 'src/core/viewer/dicom-kinds'
import { TileName } from 'src/core/viewer/viewer-sources'
import { ViewerAction, ViewerMouseTool, ViewerToolGroup } from 'src/core/viewer/viewer-tools'
import type { CsRenderer } from '../images/cs-renderer'
import { getDefaultBinds } from './default-binds'
import { ViewerCsBinds } from './viewer-cs-binds'

vi.mock('src/imaging/pixels/tools', () => ({ setAnnotationStyle() {}, onAnnotationCompleted: () => () => {} }))
vi.mock('src/imaging/files/dicom-parser-service', () => ({}))

const { Tile1, Tile2 } = TileName

/** What a tile shows of a series that is drawn already. */
const makeViewport = () => ({
  oShownIndex: 0,
  applyAction: vi.fn(),
  getDataset: vi.fn(),
  _toolStore: { toggleTool: vi.fn(), assignClickTools: vi.fn() },
})

test('in another tile a series is shown as the user’s settings say, under the tool that was taken meanwhile', () => {
  const renderer = observable({ oViewports: new Map([[Tile1, makeViewport()]]) }, {}, { deep: false })
  const saved = { ...getDefaultBinds(Modality.CT), ActionsMove: { [ViewerAction.MoveFlipH]: true } }
  const binds = new ViewerCsBinds(
    { userSettingsStore: {} } as never,
    renderer as unknown as CsRenderer,
    Modality.CT,
    () => saved,
    () => undefined,
  )
  const choose = (group: ViewerToolGroup, value: object | string) => binds.setBinds({ ...binds.oBinds, [group]: value })
  binds.toggleTool(ViewerMouseTool.MovePanImg, Tile1)
  choose(ViewerToolGroup.Move, ViewerMouseTool.MovePanImg)
  choose(ViewerToolGroup.ActionsCtrst, { [ViewerAction.CtrstInvert]: true })
  choose(ViewerToolGroup.ActionsMisc, { [ViewerAction.MiscViewTags]: true })

  const moved = makeViewport()
  runInAction(() => (renderer.oViewports = new Map([[Tile2, moved]])))
  expect(moved.applyAction.mock.calls).toEqual([[ViewerAction.MoveFlipH]])
  expect(moved.getDataset).not.toHaveBeenCalled()
  expect(moved._toolStore.toggleTool).toHaveBeenLastCalledWith(ViewerMouseTool.MovePanImg)
})
