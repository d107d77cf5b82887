import { act, cleanup, render } from '@testing-library/react'
import { observable, runInAction } from 'mobx'
import { afterEach, expect, it, vi } from 'vitest'
import { RootContext, SessionContext } from 'src/components/contexts'
import { AttachmentType } from 'src/core/media/file-types'
import type { RootStore } from 'src/stores/root-store'
import type { SessionStore } from 'src/stores/session/session-store'
import { PlayerView } from './PlayerView'

afterEach(cleanup)

/** A viewer with one dictation, in a window where calls come. */
function setUp(url: string | null) {
  // The DOM of the tests plays no media, so `pause` is replaced and only counted.
  const pause = vi.spyOn(HTMLMediaElement.prototype, 'pause').mockReturnValue()
  const calls = observable({ cActiveCall: null as string | null })
  const panels = observable({ cViewerIsVisible: true })
  const sound = observable({ oUrl: url, registerControls: () => undefined })
  const board = { part: { oTiles: { active: 'Tile1' }, cTileGrid: { count: 1 } } }
  const session = { panelsStore: panels, viewerStore: { board } } as unknown as SessionStore
  const open = () =>
    render(
      <RootContext value={{ sessionsCallsStore: calls } as unknown as RootStore}>
        <SessionContext value={session}>
          <PlayerView
            source={{ name: 'letter.m4a', size: 1, attachmentType: AttachmentType.Audio } as never}
            store={sound as never}
            tile={'Tile1' as never}
          />
        </SessionContext>
      </RootContext>,
    )
  return { pause, calls, panels, sound, open }
}

it('a dictation falls silent when somebody takes a call, and can be opened during one', async () => {
  const { pause, calls, open } = setUp('blob:sound')
  const { unmount } = open()
  expect(pause).not.toHaveBeenCalled()
  await act(async () => runInAction(() => (calls.cActiveCall = 'Ben')))
  expect(pause).toHaveBeenCalledOnce()
  // The second view opens while Ben's call still goes on. Clearing the count first keeps the
  // earlier pause out of it.
  unmount()
  pause.mockClear()
  open()
  expect(pause).not.toHaveBeenCalled()
})

it.each([
  ['begins by itself', () => undefined, true],
  ['waits when a call was taken meanwhile', ({ calls }) => (calls.cActiveCall = 'Ben'), false],
  ['waits when the viewer was left meanwhile', ({ panels }) => (panels.cViewerIsVisible = false), false],
] satisfies [string, (view: ReturnType<typeof setUp>) => unknown, boolean][])(
  'a dictation that takes long to load %s',
  async (_, change, begins) => {
    // Without an address there is no audio element yet. The change comes before the address, so
    // `autoplay` is decided with the call or the hidden viewer already known.
    const view = setUp(null)
    const { container } = view.open()
    await act(async () => runInAction(() => change(view)))
    await act(async () => runInAction(() => (view.sound.oUrl = 'blob:sound')))
    expect(container.querySelector('audio')!.autoplay).toBe(begins)
  },
)
