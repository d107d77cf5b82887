import type { Plugin } from 'vite'

const HALF = '((255 / component.bitConversion + 1) * 8)'
const MENDED = {
  '-2056 / component.bitConversion': `-(${HALF} + 8)`,
  '2024 / component.bitConversion': `${HALF} - 24`,
  'q + 2056 / component.bitConversion': `q + ${HALF} + 8`,
}

/** The imaging toolkit reads JPEG images of 12 bits, but each pixel 15 too light: it stretches what it rounds by. */
export const twelveBitJpeg = (): Plugin => ({
  name: 'twelve-bit-jpeg',
  transform: {
    filter: { id: /dicom-image-loader\/dist\/esm\/codecs\/jpeg\.js$/ },
    handler(code) {
      return Object.entries(MENDED).reduce((mended, [wrong, right]) => {
        if (!mended.includes(wrong)) throw new Error('The decoder has changed: is it right now?')
        return mended.replace(wrong, right)
      }, code)
    },
  },
})
