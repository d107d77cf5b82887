/*
 * Checks what others see between the click on a background and its arrival. A promise that the
 * test resolves by hand holds that moment open, once ending with the background and once with
 * null.
 */
import { cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react'
import { afterEach, expect, it, vi } from 'vitest'
import type { VideoModificator } from 'src/core/media/video-modificator'
import type { SessionStore } from 'src/stores/session/session-store'
import { createTestRoot, createTestSession } from 'src/stores/settings/test-settings'
import { SessionContext } from '../../contexts'
import { BackgroundSettings } from './BackgroundSettings'

afterEach(cleanup)

const PICTURE = { picture: 'sea.jpg', film: null, url: '/sea.jpg', isOwn: false }
const SEA: VideoModificator = { type: 'BackgroundReplace', sourceId: 'sea.jpg', sourceUrl: 'blob:sea', isVideo: false }
const BLUR: VideoModificator = { type: 'BackgroundBlur' }

it.each([
  ['takes its place when it is there', SEA],
  ['stays when it does not come', null],
])('the room is blurred while a chosen background arrives, which %s', async (_, answer) => {
  const session = createTestSession(createTestRoot().root) as unknown as SessionStore
  const { userSettingsStore: settings } = session
  let arrive!: (answer: VideoModificator | null) => void
  // As much of the backgrounds store as the component touches: one picture to choose, nothing of
  // one's own and no download under way.
  const store = {
    ...{ oCatalogue: [PICTURE], oOwn: [], oFetched: null, load: async () => undefined, forgetChoice: vi.fn() },
    // Hands its `resolve` to `arrive`, so the choice stays pending until the test answers it.
    choose: () => new Promise<VideoModificator | null>(resolve => (arrive = resolve)),
  }
  // `oPart` is filled already, so the tiles are there right after rendering.
  Object.assign(settings, { backgrounds: { oPart: store, use: async () => store } })
  render(
    <SessionContext value={session}>
      <BackgroundSettings />
    </SessionContext>,
  )
  expect(settings.oVideoModificator).toBeNull()
  fireEvent.click(screen.getByRole('button', { name: /background_picture/ }))
  // Checked without waiting: the blur must be set within the click itself, before the background
  // is asked for.
  expect(settings.oVideoModificator).toEqual(BLUR)
  arrive(answer)
  await waitFor(() => expect(settings.oVideoModificator).toEqual(answer ?? BLUR))
})
