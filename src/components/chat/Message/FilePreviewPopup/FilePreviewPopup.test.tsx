/*
 * Makes every way out of the two menus fail and expects the user to be told. Viewer, saving and
 * clipboard share one function that rejects; each case opens a menu, presses one action and waits
 * for the message that `emitError` is given.
 */
import { cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react'
import { BaseStore } from 'src/core/base/base-store'
import { AttachmentType } from 'src/core/media/file-types'
import type { MessageFileViewModel } from 'src/stores/chat/message-file-view-model'
import type { MessageViewModel } from 'src/stores/chat/message-view-model'
import type { SessionStore } from 'src/stores/session/session-store'
import { afterEach, expect, it, vi } from 'vitest'
import { MessageContext, MessageFileContext, SessionContext } from '../../../contexts'
import { LinkPreviewPopup } from '../LinkPreviewPopup/LinkPreviewPopup'
import { FilePreviewPopup } from './FilePreviewPopup'

// Were the last rendering left in place, `getByRole` would find two openers of the same name and
// throw.
afterEach(cleanup)

/**
 * The text matters: for viewing and saving, ENOSPC has to come out as the message about a full
 * disk.
 */
const refuse = vi.fn<() => Promise<never>>(() => Promise.reject(new Error('ENOSPC')))
const data = { id: 'f1', name: 'scan.png', size: 1, attachmentType: AttachmentType.Image }

it.each([
  ['a file that can’t be shown', 'scan.png', 'buttons.view', 'flash.errors.disk_full'],
  ['a file that can’t be saved', 'scan.png', 'buttons.save', 'flash.errors.disk_full'],
  ['a link that can’t be copied', 'https://example.org', 'buttons.copy', 'flash.errors.not_copied'],
])('%s says so', async (_, opener, action, message) => {
  // Replaced so that the message can be read from the spy and goes no further.
  const emitError = vi.spyOn(BaseStore, 'emitError').mockImplementation(() => undefined)
  vi.spyOn(console, 'error').mockImplementation(() => undefined)
  vi.stubGlobal('navigator', { clipboard: { writeText: refuse } })
  const session = { chatStore: { _chatFileSaveStore: { saveFile: refuse } } }
  // `oExist` enables the buttons, and without `oDir` the save action would end before it calls
  // `saveFile`.
  const file = { data, el: document.createElement('span'), oDir: 'files', oExist: true }
  render(
    <SessionContext value={session as unknown as SessionStore}>
      <MessageContext value={{ oFilesMap: new Map(), openInViewer: refuse } as unknown as MessageViewModel}>
        <MessageFileContext value={file as unknown as MessageFileViewModel}>
          <FilePreviewPopup />
        </MessageFileContext>
        <LinkPreviewPopup className="" url="https://example.org" onOpen={() => undefined} />
      </MessageContext>
    </SessionContext>,
  )
  fireEvent.click(screen.getByRole('button', { name: opener }))
  fireEvent.click(await screen.findByText(action))
  // The rejection is handled after the click has returned, hence the wait.
  await waitFor(() => expect(emitError).toHaveBeenCalledWith({ message }))
})
