import { expect, test } from 'vitest'
import type { PdfFile } from 'src/storage/media/pdf-file'
import { PdfPage } from './pdf-page'

test('a page that is whole at the next try no longer says that something is missing', async () => {
  const drawings = [Promise.reject(new Error('No memory for so large a drawing')), Promise.resolve()]
  const page = {
    ...{ objs: [], commonObjs: [], getAnnotations: async () => [], streamTextContent() {} },
    ...{ getViewport: () => ({ width: 100, height: 100 }), render: () => ({ promise: drawings.shift(), cancel() {} }) },
  }
  const library = { AnnotationMode: {}, TextLayer: class { async render() {} } } // biome-ignore format: short
  const file = { document: { getPage: async () => page }, library } as unknown as PdfFile
  const shown = new PdfPage(file, 1, { width: 100, height: 100 }, () => {})
  const { element } = shown
  const draw = (width: number) => {
    Object.defineProperty(element, 'clientWidth', { value: width, configurable: true })
    return shown.draw(new DOMRect())
  }
  await expect(draw(1000)).rejects.toThrow('No memory')
  expect(element.querySelector('p')).not.toBeNull()
  await draw(100)
  expect(element.querySelector('p')).toBeNull()
})
