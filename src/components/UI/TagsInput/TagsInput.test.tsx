/*
 * Tests the tags field through what a user does: typing, Enter, Backspace, leaving the field and
 * pressing a tag's button. `Form` holds the value as a parent would and copies each change to
 * `tags`, which the cases compare.
 */
import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import { useState } from 'react'
import { afterEach, expect, it, vi } from 'vitest'
import { TagsInput } from './TagsInput'

afterEach(cleanup)

/**
 * Nothing here resets it, so the case that expects one call needs the cases before it not to blur
 * the field.
 */
const submit = vi.fn()
let tags: string[] = []

function Form({ start, limit }: { start: string[]; limit?: number }) {
  const [value, setValue] = useState(start)
  const handleChange = (next: string[]) => {
    tags = next
    setValue(next)
  }
  return <TagsInput name="tags" label="Tags" value={value} limit={limit} onChange={handleChange} onBlur={submit} />
}

function show(start: string[], limit?: number) {
  // Where no change is reported, `tags` still has to equal the start.
  tags = start
  render(<Form start={start} limit={limit} />)
}

const box = () => screen.getByLabelText<HTMLInputElement>('Tags')
const type = (value: string) => fireEvent.change(box(), { target: { value } })
/** Answers whether the key keeps its own effect: Enter would submit the form. */
const press = (key: string) => fireEvent.keyDown(box(), { key })

it.each([
  ['  Foo  ', [], ['Foo'], ''],
  [',a,,b,', [], ['a,b'], ''],
  ['foo', ['Foo'], ['Foo'], 'foo'],
  [',,,', [], [], ',,,'],
  ['', ['a'], ['a'], ''],
])('%j and Enter after %j gives %j', (text, start, expected, left) => {
  show(start)
  type(text)
  const isKept = press('Enter')
  expect([tags, box().value]).toEqual([expected, left])
  // `fireEvent` returns false after `preventDefault`, which is due only when a tag was added and
  // the list grew.
  expect(isKept).toBe(expected.length === start.length)
})

it('Backspace removes the last tag only where nothing is typed', () => {
  show(['a', 'b'])
  type('c')
  press('Backspace')
  expect(tags).toEqual(['a', 'b'])
  // A simulated key doesn't edit the text, so it is emptied by hand.
  type('')
  press('Backspace')
  expect(tags).toEqual(['a'])
})

it('leaving the field adds what is typed and then reports', () => {
  show(['a'])
  type('b')
  fireEvent.blur(box())
  expect([tags, box().value]).toEqual([['a', 'b'], ''])
  expect(submit).toHaveBeenCalledOnce()
  // Differs from the tag `b` only in case, so it is refused and stays in the box.
  type('B')
  fireEvent.blur(box())
  expect([tags, box().value]).toEqual([['a', 'b'], 'B'])
})

it('a tag goes by its button', () => {
  show(['a', 'b', 'c'])
  fireEvent.click(screen.getAllByRole('button')[1])
  expect(tags).toEqual(['a', 'c'])
})

it('nothing is typed beyond the budget', () => {
  // `abc,de` takes 6 of the 10 characters, which leaves room for 4.
  show(['abc', 'de'], 10)
  type('123456')
  expect(box().value).toBe('1234')
})
