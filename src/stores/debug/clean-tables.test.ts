import { expect, it } from 'vitest'
import { cleanTables } from './clean-tables'

it('tables are shown as they are stored, but for logins, tokens and keys', () => {
  const tables = {
    Setting: [
      { id: 'Haystacks', value: '{"value":{"1":"hay"}}' },
      { id: 'UserTurnCredentials', value: '{"value":{"username":"u","password":"p"}}' },
      { id: 'UserPanelsState', value: '{"value":{"Home":320}}' },
      { id: 'Old', value: '{"value":{"nested":[{"token":"t"}]}}' },
    ],
    Message: [{ id: '1', eHtml: '<p>Hi</p>', eSize: 9 }],
  }
  expect(cleanTables(tables)).toEqual({
    Setting: [
      { id: 'Haystacks', value: '***' },
      { id: 'UserTurnCredentials', value: '***' },
      tables.Setting[2],
      { id: 'Old', value: '{"value":{"nested":[{"token":"***"}]}}' },
    ],
    Message: tables.Message,
  })
})
