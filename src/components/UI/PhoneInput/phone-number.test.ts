/*
 * Checks how written text becomes a number, a country and a text to show, first for whole pasted
 * texts, then key by key, and last for stored numbers that are only formatted. Countries are given
 * by code, since the same digits mean different numbers depending on the one chosen.
 */
import { expect, it } from 'vitest'
import { findCountry, formatPhone, PHONE_COUNTRIES, takePhoneText } from './phone-number'

const getCountry = (code: string) => PHONE_COUNTRIES.find(({ iso2 }) => iso2 === code)!

// In "+43 0043 (0)664 1234567" the 0043 starts the number anew and then the 0 goes. Twelve digits
// beginning with 43 count as a whole number, while the ten of "391 234 5678" stay within Italy and
// get 39 in front.
it.each([
  ['at', '+43 0664 1234567', '436641234567'],
  ['at', '0664/123 45 67', '436641234567'],
  ['at', '+43 +43 664 1234567', '436641234567'],
  ['at', '+43 0043 (0)664 1234567', '436641234567'],
  ['at', '436641234567', '436641234567'],
  ['de', '\u202a+43\u00a0664\u00a01234567\u202c', '436641234567'],
  ['de', '0043 664 1234567', '436641234567'],
  ['de', '+39 06 69812345', '390669812345'],
  ['it', '+39 06 69812345', '390669812345'],
  ['it', '06 69812345', '390669812345'],
  ['it', '391 234 5678', '393912345678'],
  ['fi', '+358 40 1234 5678', '3584012345678'],
  ['hu', '06 20 123 4567', '36201234567'],
  ['ru', '8 (812) 345-67-89', '78123456789'],
  ['ru', '+7 812 345 67 89', '78123456789'],
  ['us', '1 (212) 555-0100', '12125550100'],
  ['us', '+1 011 49 431 555', '49431555'],
  ['jp', '０９０－１２３４－５６７８', '819012345678'],
  ['de', '٠٤٣١ ٥٥٥', '49431555'],
])('with %s chosen, "%s" means %s, and shows it', (code, written, number) => {
  const taken = takePhoneText(written, getCountry(code))
  expect(taken.number).toBe(number)
  expect(taken.text.replace(/\D/g, '')).toBe(number)
  expect(number.startsWith(taken.country.dialCode)).toBe(true)
})

// Zeros must stay visible, as they may still grow into 0049 or 0664.
it.each(['', '+', '+49', '+49 0', '0'])('"%s" is no number yet, and stays as it is written', written => {
  expect(takePhoneText(written, getCountry('de'))).toMatchObject({ text: written, number: '' })
})

/** Key by key at the end of the field, as a person does it. */
function type(keys: string, start: string, code: string) {
  let taken = { text: start, number: '', country: getCountry(code) }
  // Text and country go back in with the next key, as in the field, so a rewritten text has to
  // remain a good start for what follows.
  for (const key of keys) taken = takePhoneText(taken.text + key, taken.country)
  return taken
}

it.each([
  ['at', '+43 ', '0664 1234567', '+43 664 1234567'],
  ['at', '', '0664 1234567', '+43 664 1234567'],
  ['at', '', '0049 431 555', '+49 431 555'],
  ['at', '+43 ', '0049 431 555', '+49 431 555'],
  ['at', '+43 ', '(0)664 1', '+43 664 1'],
  ['it', '', '06 698', '+39 06 698'],
  ['hu', '+36 ', '06 20 123', '+36 20 123'],
  ['de', '', '+43 664', '+43 664'],
])('with %s chosen, "%s" and the keys "%s" make "%s"', (code, start, keys, text) => {
  const taken = type(keys, start, code)
  // A typed space may meet one from the formatting, so several count as one.
  expect(taken.text.replace(/ +/g, ' ')).toBe(text)
  expect(taken.number).toBe(text.replace(/\D/g, ''))
})

it.each([
  ['3584012345678', '+358 4012345678'],
  ['358401234567', '+358 40 123 45 67'],
  ['12125550100', '+1 212 555-0100'],
  ['436641234567', '+43 6641234567'],
  ['999123', '+999123'],
])('the stored number %s is shown as %s', (number, text) => {
  // The first Finnish number has one digit more than the groups hold and is shown ungrouped. No
  // country fits 999123, so it only gets a plus.
  expect(formatPhone(number, findCountry(number, getCountry('de')))).toBe(text)
})
