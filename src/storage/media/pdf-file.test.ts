/*
 * Checks the page limit of `openPdf` with a library whose every document claims 6000 pages.
 */
import { expect, test, vi } from 'vitest'
import { openPdf } from './pdf-file'

vi.mock('./pdf-library', () => ({
  PDFDataRangeTransport: class {},
  PDFWorker: { create: () => null },
  getDocument: () => ({ promise: Promise.resolve({ numPages: 6000 }) }),
}))

test('documents that are shown together have room for 10,000 pages in all', async () => {
  // `openPdf` listens for errors of its worker, hence the `EventTarget`.
  vi.stubGlobal('Worker', class extends EventTarget {})
  const url = URL.createObjectURL(new Blob(['%PDF']))
  const fail = vi.fn<(error: unknown) => void>()
  const { signal } = new AbortController()
  expect(await openPdf(url, signal, fail)).toMatchObject({ document: { numPages: 6000 } })
  expect(await openPdf(url, new AbortController().signal, fail)).not.toBeNull()
  expect(fail).not.toHaveBeenCalled()
  // Pages count per signal: 6000 + 6000 exceeds 10,000 here, while the second document had its
  // own.
  expect(await openPdf(url, signal, fail)).toBeNull()
  expect(fail).toHaveBeenCalledOnce()
})
