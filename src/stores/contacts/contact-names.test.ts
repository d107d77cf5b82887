/*
 * Checks how a contact's names and picture address are turned into the text and source that are
 * shown. Tables pair a partial contact with positional flags and the exact result, so a new rule
 * of display is mostly one more row.
 */
import { expect, it } from 'vitest'
import type { ShortContact } from 'src/storage/records'
import { getContactAvatar, getContactFullName, getContactName } from './contact-names'

type Contact = Partial<ShortContact>

const EVA: Contact = { firstName: 'Eva', name: 'Stern' }
const LOCAL: Contact = { ...EVA, localName: 'Sister' }

const [SHORT, LAST_FIRST, OWN_NAME] = [true, true, true]

// An initial is a whole code point: U+1F600 takes two UTF-16 units, and cutting after the first
// would leave half a character before the dot.
it.each<[Contact, boolean[], string]>([
  [EVA, [], 'Eva Stern'],
  [EVA, [SHORT], 'Eva S.'],
  [EVA, [!SHORT, LAST_FIRST], 'Stern, Eva'],
  [EVA, [SHORT, LAST_FIRST], 'Stern, E.'],
  [{ name: 'Lindenhof Clinic' }, [SHORT], 'Lindenhof Clinic'],
  [{ name: 'Lindenhof Clinic' }, [SHORT, LAST_FIRST], 'Lindenhof Clinic'],
  [{ firstName: 'Eva' }, [SHORT, LAST_FIRST], 'Eva'],
  [{ firstName: 'Eva', name: '\u{1F600}x' }, [SHORT], 'Eva \u{1F600}.'],
  [LOCAL, [SHORT, LAST_FIRST], 'Sister'],
  [LOCAL, [!SHORT, !LAST_FIRST, OWN_NAME], 'Eva Stern'],
  [{ localName: 'Sister' }, [], 'Sister'],
  // The published check value of the checksum.
  [{ id: '123456789' }, [], 'content.descriptions.incognito-cbf43926'],
  [
    { id: '123456789', localName: 'Sister' },
    [!SHORT, !LAST_FIRST, OWN_NAME],
    'content.descriptions.incognito-cbf43926',
  ],
])('%j with %j is %j', (contact, flags, name) => {
  // The spread comes second, so a row with an `id` of its own overrides the '1'.
  expect(getContactFullName({ id: '1', ...contact }, ...flags)).toBe(name)
})

it('the last name alone follows the same choice', () => {
  expect([getContactName(LOCAL), getContactName(LOCAL, true), getContactName(null)]).toEqual(['Sister', 'Stern', ''])
})

it.each<[Contact, boolean, string]>([
  [{ avatar: 'data:a', localAvatar: 'data:b' }, false, 'data:b'],
  [{ avatar: 'data:a', localAvatar: 'data:b' }, true, 'data:a'],
  [{ avatar: 'file:///a', updatedAt: 7 }, false, 'file:///a?t=7'],
  [{ avatar: 'file:///a' }, false, 'file:///a?t=0'],
  [{}, false, ''],
])('the picture of %j', (contact, ignoreLocal, picture) => {
  expect(getContactAvatar(contact, ignoreLocal)).toBe(picture)
})
