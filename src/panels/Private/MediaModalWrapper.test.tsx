/*
 * Checks the path of a recording from the recorder to the editor's files. A fake recorder takes
 * the place of the real one, keeps the submit function it is given, and lets the test call it
 * before and after closing.
 */
import { cleanup, render } from '@testing-library/react'
import { useContext } from 'react'
import { afterEach, expect, it, vi } from 'vitest'
import { LocalInputDevicesContext, SessionContext } from 'src/components/contexts'
import { AttachmentType } from 'src/core/media/file-types'
import type { SessionStore } from 'src/stores/session/session-store'
import { FEATURE_PARTS } from './feature-parts'
import { MediaModalWrapper } from './MediaModalWrapper'

/**
 * `FEATURE_PARTS` is shared, so the original is kept here and put back after each test.
 */
const { MediaModal } = FEATURE_PARTS
afterEach(() => {
  cleanup()
  FEATURE_PARTS.MediaModal = MediaModal
})

it('hands a recording to the editor, unless the recorder was closed before it was ready', () => {
  const insertRecorderFile = vi.fn()
  const editorStore = {
    oLocalInputDevicesStore: {},
    oActiveMediaRecorderType: AttachmentType.Audio as AttachmentType | null,
    _editorFilesStore: { insertRecorderFile },
  }
  let submit: (blob: Blob, isAudioCreatedInQuorl?: boolean) => void = () => undefined
  let devices: unknown
  // oxlint-disable-next-line mobx/missing-observer -- reads no store
  FEATURE_PARTS.MediaModal = function Recorder({ onSubmit }) {
    submit = onSubmit
    devices = useContext(LocalInputDevicesContext)
    return null
  }
  render(
    <SessionContext value={{ editorStore } as unknown as SessionStore}>
      <MediaModalWrapper />
    </SessionContext>,
  )
  // The recorder gets the editor's own devices store through the context.
  expect(devices).toBe(editorStore.oLocalInputDevicesStore)
  const sound = new Blob(['sound'])
  submit(sound, true)
  // The object isn't observable, so nothing is drawn again and `submit` is still the function from
  // before the closing.
  editorStore.oActiveMediaRecorderType = null
  submit(sound, true)
  expect(insertRecorderFile).toHaveBeenCalledExactlyOnceWith(sound, true)
})
