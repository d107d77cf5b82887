/*
 * Draws file tiles over hand-made stores and checks their texts and widths. Each test gives only
 * the facts that matter to it, and the helper fills in the rest. Between them the cases cover
 * files that are on their way, present, playable or different from what they claimed to be.
 */
import { cleanup, render } from '@testing-library/react'
import { afterEach, expect, it } from 'vitest'
import { AttachmentType, ThumbKind } from 'src/core/media/file-types'
import type { MessageFileViewModel } from 'src/stores/chat/message-file-view-model'
import type { MessageViewModel } from 'src/stores/chat/message-view-model'
import type { SessionStore } from 'src/stores/session/session-store'
import { MessageContext, MessageFileContext, SessionContext } from '../../../contexts'
import { FilePreview } from './FilePreview'

afterEach(cleanup)

/**
 * Has only what the tile and its children read. The grid of 300 pixels is what the expected widths
 * are measured against.
 */
const session = {
  communicationStore: { cGridResolution: { width: 300, height: 300 } },
  editorStore: { _editorDicomStore: { cThumbMetadataPreviewFontSize: 10 } },
  userSettingsStore: { oUse24HourTime: true },
  viewerStore: {},
  chatStore: { _chatFileSaveStore: {} },
} as unknown as SessionStore
const message = { oFilesMap: new Map() } as unknown as MessageViewModel

/**
 * A file that is neither here nor being received or sent.
 */
const ABSENT = { oExist: false, oReceiving: false, oSentSegments: null, oExistSegments: 0, oPlayingTime: null }

/** Draws the tile of a file that has a picture. */
function show(attachmentType: AttachmentType, name: string, data: object, state: object) {
  const el = document.createElement('span')
  // What is spread later wins, so a test can override any default. Metadata is shown if the test
  // gives some, unless its state says otherwise.
  const file = {
    ...{ ...ABSENT, el, oThumbnail: 'blob:1', cShowDicomMetadata: 'dicomMetadata' in data, ...state },
    data: { id: 'f1', name, size: 1, thumb: ThumbKind.Original, attachmentType, ...data },
  }
  render(
    <SessionContext value={session}>
      <MessageContext value={message}>
        <MessageFileContext value={file as unknown as MessageFileViewModel}>
          <FilePreview />
        </MessageFileContext>
      </MessageContext>
    </SessionContext>,
  )
  // The tile is drawn by a portal into the file's own element, which isn't attached to the page,
  // so it is looked for there and not on the screen.
  return el.querySelector<HTMLElement>('#f1')!
}

const { Audio, Image, MedicalImage, Video } = AttachmentType

it('a series on its way says once whose it is, and which one; other files say their name', () => {
  const series = { patientName: 'WEBER, HANNA', seriesDescription: 'Lung 1.0', seriesLength: 312 }
  // The file is named after the patient as well, so a single match proves that the description of
  // the series has taken the place of the file name.
  const tile = show(MedicalImage, 'WEBER, HANNA_02-11-1961.zip', { dicomMetadata: series }, {})
  expect(tile.textContent.match(/WEBER/g)).toHaveLength(1)
  // The last child holds the controls; the name stands just before it.
  expect(tile.lastElementChild!.previousElementSibling!.textContent).toBe('Lung 1.0')
  expect(show(Image, 'wound.png', {}, {}).textContent).toBe('wound.png')
})

it('what was answered with another look is known by the name of its file alone', () => {
  const series = { patientName: 'WEBER, HANNA', modality: 'CT', seriesDescription: '50 mg' }
  const state = { oExist: true, oThumbnail: null, cShowDicomMetadata: false, oLooksOther: true }
  const tile = show(MedicalImage, 'series.zip', { dicomMetadata: series }, state)
  expect(tile.textContent).toBe('series.zip')
  // Looks at the markup too, since the label of the button could give the description away without
  // any visible text.
  expect(tile.outerHTML).not.toContain('50 mg')
})

// A playing time of 67,400 ms is 67 whole seconds, so 01:07. Without a playing time a film that is
// here says nothing, and one that isn't here says its name. The voice message is half as wide as
// the grid.
it.each([
  ['a voice message', Audio, { oExist: true, oPlayingTime: 67_400 }, '01:07', 150],
  ['a film', Video, { oExist: true, oPlayingTime: 67_400 }, '01:07', 300],
  ['a film that the browser can not play', Video, { oExist: true }, '', 300],
  ['a film on its way', Video, {}, 'x', 300],
])('the tile of %s is as large and says as much as there is to know', (_, kind, state, text, width) => {
  const tile = show(kind, 'x', {}, state)
  expect([tile.textContent, tile.style.width]).toEqual([text, `${width}px`])
})
