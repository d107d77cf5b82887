/*
 * Tests the upload field for documents: reading several files at once, incomplete pages, refused
 * files and the dialogs that lie above the page. Files are chosen by firing a change on the hidden
 * or visible file input, and the results are read from the page. Texts appear as their translation
 * keys.
 */
import { cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react'
import { useState } from 'react'
import { type UploadedFile, UploadMimeType } from 'src/core/media/uploaded-file'
import { UploadedFileReader } from 'src/core/media/uploaded-file-reader'
import { afterEach, expect, it, vi } from 'vitest'
import { Notification } from '../Notification/Notification'
import { CertificatesUploadInput } from './CertificatesUploadInput'

// React unmounts first, while its containers still exist; then the elements that a case wrote into
// the body go.
afterEach(() => {
  cleanup()
  document.body.innerHTML = ''
  vi.restoreAllMocks()
})

/**
 * Has one complete page, so it can be viewed from the start.
 */
const STORED: UploadedFile = {
  id: 'stored',
  name: 'stored.pdf',
  size: 8,
  type: UploadMimeType.ApplicationPdf,
  base64: 'data:application/pdf;base64,JVBERi0xLjQ=',
  previewImages: [{ id: 'page', src: 'data:,', width: 8, height: 8 }],
}

/**
 * Feeds each change back as the new value, as a parent would.
 */
function Form() {
  const [files, setFiles] = useState([STORED])
  return <CertificatesUploadInput value={files} onChange={setFiles} />
}

it('files that are read at the same time all stay, and one that is removed meanwhile stays away', async () => {
  // Holds, by file name, the function that lets a finished read return.
  const finish = new Map<string, () => void>()
  // Taken before the spy replaces the method, since the mock still does the real reading.
  const read = UploadedFileReader.prototype.getUploadedFile
  vi.spyOn(UploadedFileReader.prototype, 'getUploadedFile').mockImplementation(async function (
    this: UploadedFileReader,
  ) {
    const file = await read.call(this)
    await new Promise<void>(resolve => finish.set(file.name, resolve))
    return file
  })
  const { container } = render(<Form />)
  const readNames = () => [...container.querySelectorAll('[title]')].map(({ textContent }) => textContent)
  const choose = (name: string) => {
    const files = [new File(['%PDF-1.4'], name, { type: UploadMimeType.ApplicationPdf })]
    fireEvent.change(container.querySelector('input[type=file]')!, { target: { files } })
    // Waits until the read has reached its gate; only then can the case decide which file finishes
    // first.
    return waitFor(() => expect(finish.has(name)).toBe(true))
  }

  await choose('slow.pdf')
  await choose('quick.pdf')
  finish.get('quick.pdf')!()
  await waitFor(() => expect(readNames()).toEqual(['stored.pdf', 'quick.pdf']))
  // Removes `stored.pdf` while `slow.pdf` is still being read. If the slow read added to the list
  // it started with, the removed file would return and `quick.pdf` would be lost.
  fireEvent.click(screen.getAllByRole('button', { name: 'buttons.delete' })[0])
  finish.get('slow.pdf')!()
  await waitFor(() => expect(readNames()).toEqual(['quick.pdf', 'slow.pdf']))
})

it('a page of which part is missing says so, and is no picture of its document', () => {
  // The first page is incomplete and the second whole, so the card shows no image, while the
  // opened document shows one notice and one image.
  const [page] = STORED.previewImages
  const previewImages = [
    { ...page, src: '', isIncomplete: true },
    { ...page, id: 'whole' },
  ]
  const value = [{ ...STORED, previewImages }]
  const { container } = render(<CertificatesUploadInput value={value} onChange={vi.fn()} />)
  expect(container.querySelector('img')).toBeNull()
  fireEvent.click(screen.getAllByRole('button', { name: /buttons.view/ })[0])
  expect(screen.getAllByText('content.labels.page_incomplete')).toHaveLength(1)
  expect(screen.getAllByAltText(STORED.name)).toHaveLength(1)
})

it.each([
  ['notes.txt', 'text/plain', 1, 'forms.errors.types_allowed'],
  ['large.pdf', UploadMimeType.ApplicationPdf, 30, 'forms.errors.attachments_size'],
])('%s is not taken, and the field says why', async (name, type, size, message) => {
  const change = vi.fn()
  const { container } = render(<CertificatesUploadInput value={[STORED]} maxSize={20} onChange={change} />)
  const files = [new File(['x'.repeat(size)], name, { type })]
  fireEvent.change(container.querySelector('input[type=file]')!, { target: { files } })
  await waitFor(() => expect(screen.getByRole('alert').textContent).toContain(message))
  // Flattening the calls and their arguments leaves the files themselves: the stored one, once,
  // and no refused one.
  expect(change.mock.calls.flat(2)).toEqual([STORED])
})

it('what is said of a refused file names it, and goes with the next choice', async () => {
  const { container } = render(<Form />)
  const choose = (...names: string[]) => {
    // Names that don't end in `pdf` get an empty type, as for a file of unknown kind.
    const files = names.map(
      name => new File(['%PDF-1.4'], name, { type: name.endsWith('pdf') ? 'application/pdf' : '' }),
    )
    fireEvent.change(container.querySelector('input[type=file]')!, { target: { files } })
    return waitFor(() => expect(container.textContent).toContain(names[0]))
  }
  // One good and one bad file in the same choice: the good one is taken, and the alert names the
  // other.
  await choose('right.pdf', 'notes.txt')
  expect(screen.getByRole('alert').textContent).toMatch(/^notes\.txt: /)
  await choose('another.pdf')
  expect(screen.queryByRole('alert')).toBeNull()
})

it('documents are shown at once, and a notice above them is answered first', () => {
  // Places for the documents and the notice, beside the `main` that the form is rendered into.
  document.body.innerHTML = '<main></main><div id="documentsSlider"></div><div id="modal"></div>'
  const answer = vi.fn()
  const { rerender } = render(<Form />, { container: document.querySelector('main')! })
  fireEvent.click(screen.getAllByRole('button', { name: /buttons.view/ })[0])
  // Found without waiting, so the dialog must open within the click itself.
  const documents = screen.getByRole('dialog', { name: 'stored.pdf' })
  // `Form` stays the first child, so React keeps its state and the documents stay open.
  rerender(
    <>
      <Form />
      <Notification onClose={answer}>The line is broken</Notification>
    </>,
  )
  const notice = screen.getByRole('dialog', { name: 'The line is broken' })
  // The open documents must not make the notice's container inert, or it couldn't be answered.
  expect(notice.closest<HTMLElement>('#modal')!.inert).toBeFalsy()
  // Escape goes to whatever has the focus; it must close the notice and leave the documents open.
  fireEvent.keyDown(document.activeElement!, { key: 'Escape' })
  expect(answer).toHaveBeenCalledOnce()
  expect(documents.isConnected).toBe(true)
})
