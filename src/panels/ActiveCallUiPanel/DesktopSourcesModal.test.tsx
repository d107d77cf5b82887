/*
 * Checks that a refused list of sources closes the dialog and tells the user why.
 */
import { render } from '@testing-library/react'
import { expect, it, vi } from 'vitest'
import { BaseStore } from 'src/core/base/base-store'
import { DesktopSourcesModal } from './DesktopSourcesModal'

it('where the system hands out no screens, whoever wants to share one reads why the choice has gone', async () => {
  // The spy also keeps the real error handling from running.
  const tell = vi.spyOn(BaseStore, 'emitError').mockReturnValue()
  const close = vi.fn()
  const refuse = () => Promise.reject(new Error('Failed to get sources'))
  render(
    <DesktopSourcesModal
      shareAudio
      getDesktopSource={refuse}
      onShareAudio={() => undefined}
      onConfirm={() => undefined}
      onClose={close}
    />,
  )
  // The refusal arrives after the render, so the test has to wait. The dialog reports the error
  // before it closes, which is why the message can be checked right afterwards.
  await vi.waitFor(() => expect(close).toHaveBeenCalledOnce())
  expect(tell).toHaveBeenCalledWith({ message: 'flash.errors.screen_sharing_denied' })
})
