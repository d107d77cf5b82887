/*
 * Checks that CsToolStore hands on a tool taken before its reaction first runs.
 */
import { runInAction } from 'mobx'
import { expect, test, vi } from 'vitest'
import { ViewerMouseTool } from 'src/core/viewer/viewer-tools'
import type { CsRendererViewportStore } from '../images/cs-renderer-viewport-store'
import { CsToolStore } from './cs-tool-store'

const hold = vi.fn()
vi.mock('src/imaging/pixels/tools', () => ({
  ImageTools: class {
    /**
     * Read when an instance is made, by which time the constant above exists, although vi.mock is
     * hoisted.
     */
    hold = hold
  },
}))

test('a tool that is taken while its tile is being made is on the button', () => {
  // The action holds the reaction back until the tool is set.
  runInAction(() => new CsToolStore({} as CsRendererViewportStore).toggleTool(ViewerMouseTool.MovePanImg))
  expect(hold.mock.lastCall![0]).toEqual({ primary: ViewerMouseTool.MovePanImg, secondary: null, auxiliary: null })
})
