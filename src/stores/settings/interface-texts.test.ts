/*
 * Lays one sample over another to show which kinds of newer values `layOver` takes and which it
 * ignores.
 */
import { expect, it } from 'vitest'
import { layOver } from './interface-texts'

it('a translations file changes texts and adds new ones, and nothing else', () => {
  const texts = { buttons: { ok: 'OK', back: 'Back' }, economy_sectors: { dental: 'Dentists' }, title: 'Quorl' }
  const newer = {
    buttons: { ok: 'Fine', back: ' ' },
    economy_sectors: { genomics: 'Genomics', none: null, empty: '', deep: { a: 'A', b: 7 } },
    title: { no: 'text' },
    hints: { new: 'New' },
    list: ['a'],
  }
  // `none`, `empty`, `b` and `list` are gone, because only strings that aren't blank and records
  // may be added.
  expect(layOver(texts, newer)).toEqual({
    buttons: { ok: 'Fine', back: 'Back' },
    economy_sectors: { dental: 'Dentists', genomics: 'Genomics', deep: { a: 'A' } },
    title: 'Quorl',
    hints: { new: 'New' },
  })
})
