import { act, render } from '@testing-library/react'
import { observable, runInAction } from 'mobx'
import { expect, it, vi } from 'vitest'
import { RootContext, SessionContext } from 'src/components/contexts'
import { AttachmentType } from 'src/core/media/file-types'
import type { RootStore } from 'src/stores/root-store'
import type { SessionStore } from 'src/stores/session/session-store'
import { PlayerView } from './PlayerView'

it('a dictation falls silent when somebody takes a call, and can be opened during one', async () => {
  const pause = vi.spyOn(HTMLMediaElement.prototype, 'pause').mockReturnValue()
  const calls = observable({ cActiveCall: null as string | null })
  const board = { part: { oTiles: { active: 'Tile1' }, cTileGrid: { count: 1 } } }
  const session = { panelsStore: { cViewerIsVisible: true }, viewerStore: { board } } as unknown as SessionStore
  const open = () =>
    render(
      <RootContext value={{ sessionsCallsStore: calls } as unknown as RootStore}>
        <SessionContext value={session}>
          <PlayerView
            source={{ name: 'letter.m4a', size: 1, attachmentType: AttachmentType.Audio } as never}
            store={{ oUrl: 'blob:sound', registerControls: () => undefined } as never}
            tile={'Tile1' as never}
          />
        </SessionContext>
      </RootContext>,
    )
  const { unmount } = open()
  expect(pause).not.toHaveBeenCalled()
  await act(async () => runInAction(() => (calls.cActiveCall = 'Ben')))
  expect(pause).toHaveBeenCalledOnce()
  unmount()
  pause.mockClear()
  open()
  expect(pause).not.toHaveBeenCalled()
})
