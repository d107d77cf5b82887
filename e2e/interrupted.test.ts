/*
 * Checks that an incoming call gets through while the called person is busy with something else in
 * the app. In both tests Anna rings Ben, who is in the chat with Clara and has a recorder or a
 * popup open; he then takes the call or declines it, and Anna's list of calls tells whether that
 * arrived.
 */
import { expect, test } from 'vitest'
import * as inside from './app-inside.ts'
import { createPhone, press, SOON } from './call-page.ts'
import { setUpApp } from './harness.ts'

const app = setUpApp()
const phone = createPhone(app)

test('a call is taken while a voice message is recorded, which waits until then', async () => {
  const [anna, ben] = await Promise.all([phone.signIn('anna'), phone.signIn('ben')])
  await inside.openChat(ben, app.idOf('clara'))
  await press(ben, 'Record a voice message')
  const recorder = ben.getByRole('dialog', { name: 'Record a voice message' })
  await recorder.getByRole('button', { name: 'Record', exact: true }).press('Enter')
  await recorder.getByRole('button', { name: 'Pause' }).waitFor()
  await phone.call(anna, 'ben', 'an audio')
  await press(ben, 'Without video')
  // This button in place of “Pause” shows that the recording has stopped for the call; it can
  // still be ended and inserted while the call goes on.
  await recorder.getByRole('button', { name: 'Go on' }).waitFor()
  await expect.poll(() => inside.readCalls(anna), SOON).toMatchObject([{ people: ['Speaking'] }])
  await recorder.getByRole('button', { name: 'End and insert' }).click()
  await recorder.waitFor({ state: 'hidden' })
  await press(anna, 'Hang up')
})

test.each(['Period', 'Emojis'])('a call lies over what was opened by "%s"', async name => {
  const [anna, ben] = await Promise.all([phone.signIn('anna'), phone.signIn('ben')])
  await inside.openChat(ben, app.idOf('clara'))
  await press(ben, name)
  await phone.call(anna, 'ben', 'an audio')
  await press(ben, 'Decline')
  await expect.poll(() => inside.readCalls(anna), SOON).toEqual([])
})
