import { expect, test } from 'vitest'
import type { PdfFile } from 'src/storage/media/pdf-file'
import { PdfPage } from './pdf-page'

/** The parts of a page of PDF.js that are read. */
const makePage = (parts: object) => ({
  ...{ objs: [], commonObjs: [], getAnnotations: async () => [], streamTextContent() {} },
  ...{ getViewport: () => ({ width: 100, height: 100, convertToViewportPoint: () => [0, 0] }) },
  ...parts,
})

function show(page: object) {
  const library = { AnnotationMode: {}, TextLayer: class { async render() {} } } // biome-ignore format: short
  const file = { document: { getPage: async () => page }, library } as unknown as PdfFile
  const shown = new PdfPage(file, 1, { width: 100, height: 100 }, () => {})
  const { element } = shown
  const draw = (width: number) => {
    Object.defineProperty(element, 'clientWidth', { value: width, configurable: true })
    return shown.draw(new DOMRect())
  }
  return { element, draw }
}

test('a page that names one link without end gets no element for each', async () => {
  const links = Array(100_000).fill({ subtype: 'Link', rect: [0, 0, 9, 9], url: 'https://clinic.example/' })
  const render = () => ({ promise: Promise.resolve(), cancel() {} })
  const { element, draw } = show(makePage({ render, getAnnotations: async () => links }))
  await draw(100)
  expect(element.querySelectorAll('a')).toHaveLength(5000)
})

test('a page that is whole at the next try no longer says that something is missing', async () => {
  const drawings = [Promise.reject(new Error('No memory for so large a drawing')), Promise.resolve()]
  const { element, draw } = show(makePage({ render: () => ({ promise: drawings.shift(), cancel() {} }) }))
  await expect(draw(1000)).rejects.toThrow('No memory')
  expect(element.querySelector('p')).not.toBeNull()
  await draw(100)
  expect(element.querySelector('p')).toBeNull()
})
