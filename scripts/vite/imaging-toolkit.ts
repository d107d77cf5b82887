import { fileURLToPath } from 'node:url'
import type { Plugin } from 'vite'

const FREE_MEMORY = fileURLToPath(new URL('../../src/core/bytes/free-memory.ts', import.meta.url))
const INFLATE = fileURLToPath(new URL('../../src/core/bytes/inflate.ts', import.meta.url))
const JPEG_COLOURS = fileURLToPath(new URL('../../src/imaging/jpeg-colours.ts', import.meta.url))
const JPEG_SEGMENTS = fileURLToPath(new URL('../../src/imaging/jpeg-segments.ts', import.meta.url))
const SIGNED_BYTES = fileURLToPath(new URL('../../src/imaging/signed-bytes.ts', import.meta.url))

/** Replaces passages of one file of the imaging toolkit. */
const mend = (name: string, id: RegExp, passages: Readonly<Record<string, string>>): Plugin => ({
  name,
  transform: {
    filter: { id },
    handler(code) {
      return Object.entries(passages).reduce((mended, [wrong, right]) => {
        if (!mended.includes(wrong)) throw new Error(`The toolkit has changed: is it right now? (${name})`)
        return mended.replace(wrong, right)
      }, code)
    },
  },
})

const HALF = '((255 / component.bitConversion + 1) * 8)'

/** The imaging toolkit reads JPEG images of 12 bits, but each pixel 15 too light: it stretches what it rounds by. */
export const twelveBitJpeg = () =>
  mend('twelve-bit-jpeg', /dicom-image-loader\/dist\/esm\/codecs\/jpeg\.js$/, {
    '-2056 / component.bitConversion': `-(${HALF} + 8)`,
    '2024 / component.bitConversion': `${HALF} - 24`,
    'q + 2056 / component.bitConversion': `q + ${HALF} + 8`,
  })

/** Its workers copy each image that they hand back, and clear their own away late: a series would fill the memory. */
export const handedOverImages = () =>
  mend('handed-over-images', /dicom-image-loader\/dist\/esm\/decodeImageFrameWorker\.js$/, {
    "import { expose } from 'comlink'": `
      import { expose, transfer } from 'comlink'
      import { freeMemory } from ${JSON.stringify(FREE_MEMORY)}`,
    'return decodeImageFrame(imageFrame, transferSyntax, pixelData, decodeConfig, options, callbackFn);': `
      return decodeImageFrame(imageFrame, transferSyntax, pixelData, decodeConfig, options, callbackFn).then(frame => {
        const { buffer, byteLength } = frame.pixelData
        if (buffer.byteLength !== byteLength) return frame
        if (buffer !== pixelData.buffer) freeMemory(pixelData.buffer)
        return transfer(frame, [buffer])
      });`,
  })

/** On the way to its workers and onto the screen, the toolkit leaves copies of each image for the browser to clear away. */
export const handedOverPixels = () => [
  mend('handed-over-pixels', /dicom-image-loader\/dist\/esm\/imageLoader\/decodeImageFrame\.js$/, {
    "import { getWebWorkerManager } from '@cornerstonejs/core'": `
      import { transfer } from 'comlink'
      import { getWebWorkerManager } from '@cornerstonejs/core'`,
    "'decodeTask', {": "'decodeTask', transfer({",
    'decodeConfig,\n    }, {': `decodeConfig,
      // What is only a part of a file stays with it.
    }, pixelData.buffer.byteLength === pixelData.byteLength ? [pixelData.buffer] : []), {`,
  }),
  mend('kept-pixels', /dicom-image-loader\/dist\/esm\/imageLoader\/setPixelDataType\.js$/, {
    'if (TypedArray) {': 'if (TypedArray && imageFrame.pixelData instanceof TypedArray) return\n    if (TypedArray) {',
  }),
  mend('drawn-pixels', /vtk\.js\/Rendering\/OpenGL\/Texture\.js$/, {
    'pixData.push(new Float32Array(dataArrayToCopy));': `
      const isSame = data.length === 1 && model.floats?.length === dataArrayToCopy.length;
      if (!isSame) model.floats = new Float32Array(dataArrayToCopy.length);
      model.floats.set(dataArrayToCopy);
      pixData.push(model.floats);`,
  }),
]

/**
 * What unpacks images keeps the last one. Of a damaged file it would hand out that one again: another patient's, perhaps,
 * under this patient's name.
 */
export const freshDecoders = () =>
  mend('fresh-decoders', /dicom-image-loader\/dist\/esm\/shared\/decoders\/decodeJPEG(2000|Baseline8Bit|LS|XL)\.js$/, {
    'const decoder = local.decoder;': `
      const Decoder = local.decoder.constructor;
      local.decoder.delete();
      const decoder = (local.decoder = new Decoder());`,
  })

/** Of signed images of 8 bits, that decoder would lose all values below 0. */
export const signedBytes = () =>
  mend('signed-bytes', /dicom-image-loader\/dist\/esm\/shared\/decoders\/decodeJPEG2000\.js$/, {
    "import getPixelData from './getPixelData.js';": `
      import getPixelData from './getPixelData.js';
      import { forgetSign } from ${JSON.stringify(SIGNED_BYTES)};`,
    'decoder.decode();': `
      const middle = forgetSign(encodedBufferInWASM);
      decoder.decode();`,
    'const pixelData = getPixelData(frameInfo, decodedBufferInWASM);': `
      const found = getPixelData(frameInfo, decodedBufferInWASM);
      const pixelData = middle ? Int8Array.from(found, value => value - middle) : found;`,
  })

/** Colours that are packed one after the other come out so, whatever the file says of them. */
export const packedColours = () =>
  mend('packed-colours', /dicom-image-loader\/dist\/esm\/shared\/decoders\/decodeJPEGLS\.js$/, {
    'const encodeOptions = {': `const encodeOptions = {
      planarConfiguration: interleaveMode ? 0 : 1,`,
  })

/** What goes wrong once an image is unpacked would reach nobody: who waits for it would wait for ever. */
export const answeredImages = () => [
  mend('answered-images', /dicom-image-loader\/dist\/esm\/imageLoader\/createImage\.js$/, {
    'resolve(image);\n        }, reject);': 'resolve(image);\n        }).catch(reject);',
  }),
  mend('answered-photos', /dicom-image-loader\/dist\/esm\/imageLoader\/decodeJPEGBaseline8BitColor\.js$/, {
    "import getMinMax from '../shared/getMinMax.js';": `
      import getMinMax from '../shared/getMinMax.js';
      import { markColours } from ${JSON.stringify(JPEG_COLOURS)};`,
    'new Blob([pixelData]': 'new Blob(markColours(pixelData, imageFrame.photometricInterpretation)',
    'img.onload = function () {': 'img.onload = function () { try {',
    'resolve(imageFrame);': 'resolve(imageFrame); } catch (error) { reject(error); }',
  }),
]

/** A packed file is unpacked before the toolkit gets it: here it would hold up the page, for as long as it likes. */
export const unpackedFiles = () =>
  mend('unpacked-files', /dicom-image-loader\/dist\/esm\/imageLoader\/wadouri\/parseDicomWithInflater\.js$/, {
    "import pako from 'pako';": '',
    'const deflated = byteArray.slice(position);': 'return byteArray;',
    'const inflated = pako.inflateRaw(deflated);': 'const inflated = byteArray;',
  })

/** So does a packed image, in the worker: it gets as much room as its pixels take. */
export const unpackedFrames = () =>
  mend('unpacked-frames', /dicom-image-loader\/dist\/esm\/shared\/decoders\/decodeDeflatedFrame\.js$/, {
    "import pako from 'pako';": `
      import { inflate } from ${JSON.stringify(INFLATE)};
      import { nativeFrameLength } from './nativeFrameBytes.js';`,
    'pako.inflateRaw(new Uint8Array(pixelData.buffer, pixelData.byteOffset, pixelData.length))':
      'inflate(pixelData, nativeFrameLength(imageFrame) + 1)', // its end may be filled up
  })

/** One of its decoders goes on for hours where a small JPEG claims to be large, and keeps others waiting. */
export const sizedJpegs = () =>
  mend('sized-jpegs', /dicom-image-loader\/dist\/esm\/shared\/decoders\/decodeJPEGLossless\.js$/, {
    'const local = {': `import { checkJpegSize } from ${JSON.stringify(JPEG_SEGMENTS)};
      const local = {`,
    'const decoder = new local.DecoderClass();': `checkJpegSize(pixelData, imageFrame);
      const decoder = new local.DecoderClass();`,
  })

/** Images of one bit for each pixel lie one after the other; the next one may begin in the middle of a byte. */
export const singleBits = () =>
  mend('single-bits', /dicom-image-loader\/dist\/esm\/imageLoader\/wadouri\/unpackBinaryFrame\.js$/, {
    'const bytePos = Math.floor(i / 8);': 'const bit = frameOffset * 8 + i;',
    'byteArray[bytePos + frameOffset]': 'byteArray[Math.floor(bit / 8)]',
    'const bitPos = i % 8;': 'const bitPos = bit % 8;',
  })

/** Bits have their own bytes by then: the order of bytes in a word is nothing to them. */
export const turnedBits = () =>
  mend('turned-bits', /dicom-image-loader\/dist\/esm\/shared\/decoders\/decodeBigEndian\.js$/, {
    'imageFrame.bitsAllocated === 8': 'imageFrame.bitsAllocated <= 8',
  })

const OTHER_SIZE = `(3 * Math.ceil(columns / 2) + Math.floor(columns / 2)) *
                Math.ceil(rows / 2) +
                Math.floor(rows / 2) * columns`

/** Of older ultrasound images, whose neighbours share their colour, the toolkit expects another size than they have. */
export const sharedColours = () =>
  mend('shared-colours', /dicom-image-loader\/dist\/esm\/imageLoader\/isColorConversionRequired\.js$/, {
    [OTHER_SIZE]: '2 * columns * rows',
  })

/**
 * Smooth edges cost a third of the time that an image takes to be drawn, and four times the memory. What is drawn is one
 * rectangle; marks lie over it.
 */
export const plainEdges = () =>
  mend('plain-edges', /@kitware\/vtk\.js\/Rendering\/OpenGL\/RenderWindow\.js$/, {
    'preserveDrawingBuffer: false,': 'preserveDrawingBuffer: false, antialias: false,',
  })
