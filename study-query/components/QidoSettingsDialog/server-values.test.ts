import { expect, it } from 'vitest'
import { checkServer, trimServer } from './server-values'

const check = (url: string) => checkServer({ title: 'A', url, username: '', password: '' }).url

it.each([
  [' https://a.example/dicom-web/ ', undefined],
  ['http://127.0.0.1:8042', undefined],
  ['', 'forms.validation.required'],
  ['a.example', 'forms.validation.invalid_url'],
  ['ftp://a.example', 'forms.validation.invalid_url'],
  ['https://me:secret@a.example', 'forms.validation.invalid_url'],
  ['https://a.example/?site=1', 'forms.validation.invalid_url'],
])('the address %j: %s', (url, problem) => {
  expect(check(url)).toBe(problem)
})

it('an archive is kept without what surrounds its words', () => {
  const typed = { title: ' A ', url: ' https://a.example/x// ', username: ' u', password: 'p ' }
  expect(trimServer(typed)).toEqual({ title: 'A', url: 'https://a.example/x', username: 'u', password: 'p' })
})
