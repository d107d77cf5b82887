/*
 * Sends sample rows through cleanTables and compares what comes back: masked whole by the id of a
 * setting, masked in part inside its JSON, or left as stored.
 */
import { expect, it } from 'vitest'
import { PublicSettingKey } from '../settings/public-settings'
import { cleanTables } from './clean-tables'

it('tables are shown as they are stored, but for logins, tokens and keys', () => {
  const tables = {
    Setting: [
      { id: 'Haystacks', value: '{"value":{"1":"hay"}}' },
      {
        id: PublicSettingKey.WaitingEnds,
        value: '{"value":{"1":"a token that is good until the server hears of it"}}',
      },
      { id: 'UserTurnCredentials', value: '{"value":{"username":"u","password":"p"}}' },
      { id: 'UserPanelsState', value: '{"value":{"Home":320}}' },
      { id: 'Old', value: '{"value":{"nested":[{"token":"t"}]}}' },
    ],
    Message: [{ id: '1', eHtml: '<p>Hi</p>', eSize: 9 }],
  }
  // The id "Old" hides nothing, so its JSON is parsed and just the nested token is masked.
  // UserPanelsState is parsed too, but is written out again as the same text.
  expect(cleanTables(tables)).toEqual({
    Setting: [
      { id: 'Haystacks', value: '***' },
      { id: PublicSettingKey.WaitingEnds, value: '***' },
      { id: 'UserTurnCredentials', value: '***' },
      tables.Setting[3],
      { id: 'Old', value: '{"value":{"nested":[{"token":"***"}]}}' },
    ],
    Message: tables.Message,
  })
})
