/*
 * Tests what happens to a shared screen in a call between two simulated devices: who sees it, what
 * ends it, who is told, and what the desktop notices leave out meanwhile. Each test connects Anna
 * and Ben, lets one of them share and then looks at the other's call or at `exchange.screen`. That
 * is the very track the capture hands out, so its `readyState` shows whether the recording itself
 * has ended and not just its display.
 */
import { describe, expect, it, vi } from 'vitest'
import { BaseStore } from 'src/core/base/base-store'
import { StreamType } from 'src/core/records/call-enums'
import { desktopApi } from 'src/core/desktop/desktop-api'
import { MessageType } from 'src/core/records/message-enums'
import { MessageAnnouncer } from '../communication/message-announcer'
import { runOn } from '../settings/test-settings'
import { ANNA, anna, BEN, ben, callOf, CLARA, exchange, SOON, startBeforeEach } from './test-calls'

// Whether screens can be shared is known before the app begins.
vi.hoisted(() => Object.defineProperty(navigator, 'mediaDevices', { value: { getDisplayMedia: true } }))

startBeforeEach()

describe('a shared screen', () => {
  it('is shown large to the others, until it ends', async () => {
    await exchange.connect(anna, ben)
    await callOf(anna).startScreensharing()
    await exchange.wait(SOON)
    const shown = { participantId: ANNA, streamType: StreamType.Sharing }
    expect(callOf(ben).oSelectedStream).toEqual(shown)
    expect(callOf(ben).cActiveStream?.id).toBe(`${ANNA}-Sharing`)
    callOf(anna).stopScreensharing()
    await exchange.wait(SOON)
    expect([callOf(ben).oSelectedStream, callOf(ben).cActiveStream]).toEqual([null, null])
  })

  it('that the owner ends is gone, and whoever showed it is told', async () => {
    await exchange.connect(anna, ben)
    await callOf(ben).startScreensharing()
    // Anna has made the call, and Ben is the one who shares.
    callOf(anna).requestRemoveParticipantStream(BEN, StreamType.Sharing)
    await exchange.wait()
    expect(exchange.screen.readyState).toBe('ended')
    expect(callOf(ben).oMessage).toBe('content.descriptions.sharing_stopped')
  })

  it('ends with the call that becomes a part of another one, and whoever showed it is told', async () => {
    await exchange.connect(anna, ben)
    await callOf(ben).startScreensharing()
    const users = [{ quorlId: CLARA, status: 'Speaking' }]
    const newCall = { callId: 'larger', owner: CLARA, users, requestId: 'request' }
    // Handed straight to the manager, past the back end. Nothing is awaited afterwards, so the
    // track has to end within this very call.
    ben.manager.handleMessageMergedIn({ callId: callOf(ben).id, newCall } as never)
    expect(exchange.screen.readyState).toBe('ended')
    expect(callOf(ben)).toMatchObject({ id: 'larger', oMessage: 'content.descriptions.sharing_stopped' })
  })

  it('shows no text of what arrives meanwhile, in whosever name', async () => {
    runOn('shell', { isDesktopApp: true })
    const show = vi.spyOn(desktopApi, 'newChatMessage').mockResolvedValue(undefined)
    const { contactsStore, userSettingsStore } = anna.session
    // It announces for Clara, but on the root of Anna's device: what counts is that this device
    // shares, not which user does.
    const announcer = new MessageAnnouncer({ _root: anna.root, userId: CLARA, contactsStore, userSettingsStore })
    const eHtml = '<p>My test was positive</p>'
    const message = {
      id: 'message',
      type: MessageType.Editor,
      createdAt: 1,
      savedAt: 1,
      draft: false,
      read: false,
      eHtml,
    }
    // Announces the same message again and reads the fourth argument of the latest notice. An
    // empty text therefore means that a notice did come, since without one the text from before
    // would still be the last.
    const texts = async () => {
      announcer.announce(message, [], BEN)
      await exchange.wait()
      return show.mock.lastCall?.[3].trim()
    }
    await exchange.connect(anna, ben)
    expect(await texts()).toBe('My test was positive')
    await callOf(anna).startScreensharing()
    expect(await texts()).toBe('')
    callOf(anna).stopScreensharing()
    expect(await texts()).toBe('My test was positive')
    runOn('browser', { isDesktopApp: false })
  })

  // Two of the refusals share the name NotAllowedError and differ in their message only. The same
  // words as in the first row count as a failure once a source was chosen in the app.
  it.each([
    ['because of the person, who knows it', 'Permission denied', 'NotAllowedError', undefined, 0],
    ['because of the system', 'Permission denied by system', 'NotAllowedError', undefined, 1],
    ['because it is broken', 'Could not start video source', 'NotReadableError', undefined, 1],
    [
      'though it was chosen in the app',
      'Permission denied',
      'NotAllowedError',
      { sourceId: '1', shareAudio: false },
      1,
    ],
  ])('that can’t be recorded %s, is missed in words or not at all', async (_, message, name, source, times) => {
    await exchange.connect(anna, ben)
    const tell = vi.spyOn(BaseStore, 'emitError')
    vi.spyOn(navigator.mediaDevices, 'getDisplayMedia').mockRejectedValue(new DOMException(message, name))
    await callOf(anna).startScreensharing(source)
    // The whole list of calls is compared: with 0 it must be empty, with 1 it must hold this one
    // message and no other.
    expect(tell.mock.calls).toEqual(Array(times).fill([{ message: 'flash.errors.screen_sharing_denied' }]))
  })

  it('that is allowed after the call was held goes off at once', async () => {
    await exchange.connect(anna, ben)
    // Not awaited yet, so that the call is held while the capture is still pending.
    const sharing = callOf(anna).startScreensharing()
    callOf(anna).holdCall()
    await sharing
    expect(callOf(anna).localStreams[StreamType.Sharing].cIsActive).toBe(false)
    expect(exchange.screen.readyState).toBe('ended')
  })
})
