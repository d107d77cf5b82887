import { act, cleanup, fireEvent, render, screen, within } from '@testing-library/react'
import { afterEach, expect, it } from 'vitest'
import { json, openTestPage, SERVER } from '../../stores/test-page'
import { t } from '../../texts'
import { QidoRootContext } from '../qido-root-context'
import { PacsServersTab } from './PacsServersTab'

afterEach(cleanup)

const show = () => {
  const page = openTestPage(() => json([]), [{ ...SERVER, username: 'u', password: 'p' }])
  render(
    <QidoRootContext value={page.root}>
      <PacsServersTab />
    </QidoRootContext>,
  )
  return page
}
const press = (name: string) => fireEvent.click(screen.getByRole('button', { name }))
const readTitles = () => screen.getAllByRole('dialog').map(dialog => within(dialog).getByRole('heading').textContent)
const findUsername = () => screen.getByLabelText(t('forms.labels.username'), { exact: false })

it.each([
  ['adds another archive', t('buttons.add_pacs_server')],
  ['deletes the archive', t('buttons.delete')],
])('a login that is deciphered late opens nothing for whoever %s by now', async (_name, pressed) => {
  const page = show()
  press(t('buttons.edit'))
  press(pressed)
  const titles = readTitles()
  page.answerCredentials()
  await act(async () => undefined)
  expect(readTitles()).toEqual(titles)
  press(t('buttons.cancel'))
  press(t('buttons.edit'))
  await act(async () => undefined)
  expect(findUsername()).toHaveProperty('value', 'u')
})

it('a form that was left while it is saved closes no other one', async () => {
  const page = show()
  press(t('buttons.edit'))
  page.answerCredentials()
  await act(async () => undefined)
  fireEvent.change(findUsername(), { target: { value: 'new' } })
  press(t('buttons.save'))
  press(t('buttons.cancel'))
  press(t('buttons.add_pacs_server'))
  page.answerCredentials()
  await act(async () => undefined)
  expect([page.root.settingsStore.oPacsServers[0].username, readTitles()]).toEqual([
    'wen',
    [t('buttons.add_pacs_server')],
  ])
})
