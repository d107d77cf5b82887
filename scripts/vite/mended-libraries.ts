// Changes the code of Cornerstone and of vtk.js, which draws for it, while the app is built; mended-pdf.ts that of PDF.js.
// Each change says what is wrong without it, and in brackets which test fails then.
//
// How to raise Cornerstone's version:
// - All packages of @cornerstonejs get the same version; they bring vtk.js and their decoders,
//   which vite.config.ts names for "npm run dev".
// - The build stops where a passage has changed, and mended-libraries.test.ts fails where a file is gone: leave the change out
//   and run its test. If that fails, the change needs another passage; if not, it can go.
// - In src/imaging/pixels, drawing.ts, processor-view.ts and tools.ts use what it keeps for itself (names with "_"); the types
//   don't tell when that changes, but e2e/weak-graphics.test.ts and e2e/measuring.test.ts do.
// - Run the tests of src/imaging and src/stores/viewer, and of e2e: reading-images, memory, viewer, weak-graphics, measuring,
//   marks, two-views, images. Compare the benches first-image, scroll-share and viewer-memory with those before.
import { fileURLToPath } from 'node:url'
import { mend } from './mend.ts'
import * as pdf from './mended-pdf.ts'

const FREE_MEMORY = fileURLToPath(new URL('../../src/core/bytes/free-memory.ts', import.meta.url))
const INFLATE = fileURLToPath(new URL('../../src/core/bytes/inflate.ts', import.meta.url))
const JPEG_COLOURS = fileURLToPath(new URL('../../src/imaging/pixels/jpeg-colours.ts', import.meta.url))
const PACKED_SIZE = fileURLToPath(new URL('../../src/imaging/pixels/packed-size.ts', import.meta.url))
const SIGNED_BYTES = fileURLToPath(new URL('../../src/imaging/pixels/signed-bytes.ts', import.meta.url))

const HALF = '((255 / component.bitConversion + 1) * 8)'

/**
 * Each pixel of a JPEG of 12 bits would be 15 too light: Cornerstone stretches what it rounds by.
 * (e2e/reading-images.test.ts: “every way of packing pixels”, jpeg-extended)
 */
const twelveBitJpeg = () =>
  mend('twelve-bit-jpeg', /dicom-image-loader\/dist\/esm\/codecs\/jpeg\.js$/, {
    '-2056 / component.bitConversion': `-(${HALF} + 8)`,
    '2024 / component.bitConversion': `${HALF} - 24`,
    'q + 2056 / component.bitConversion': `q + ${HALF} + 8`,
  })

/**
 * Workers would copy each image that they hand back, and clear their own away late: a series would fill the memory.
 * (e2e/memory.test.ts: “leaves no copies”)
 */
const handedOverImages = () =>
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

/**
 * Where the lowest and the highest value are whole numbers, all others would be cut to such.
 * (e2e/reading-images.test.ts: “values between whole numbers”)
 */
const fineValues = () =>
  mend('fine-values', /dicom-image-loader\/dist\/esm\/decodeImageFrameWorker\.js$/, {
    'return _getDefaultPixelDataArray(scaledValues.min, scaledValues.max, imageFrame);': `
      const isFine = Object.values(scalingParameters).some(value => typeof value === 'number' && !Number.isInteger(value));
      if (isFine) return Float32Array.from(imageFrame.pixelData);
      return _getDefaultPixelDataArray(scaledValues.min, scaledValues.max, imageFrame);`,
    'function _getDefaultPixelDataArray(min, max, imageFrame) {': `
      function _getDefaultPixelDataArray(min, max, imageFrame) {
        if (imageFrame.pixelData instanceof Float32Array) return imageFrame.pixelData;`,
  })

/** On the way to the workers and onto the screen, copies of each image would be left for the browser to clear away. */
const handedOverPixels = () => [
  // What goes to a worker. (e2e/memory.test.ts: “leaves no copies”)
  mend('handed-over-pixels', /dicom-image-loader\/dist\/esm\/imageLoader\/decodeImageFrame\.js$/, {
    "import { getWebWorkerManager } from '@cornerstonejs/core'": `
      import { transfer } from 'comlink'
      import { getWebWorkerManager } from '@cornerstonejs/core'`,
    "'decodeTask', {": "'decodeTask', transfer({",
    'decodeConfig,\n    }, {': `decodeConfig,
      // What is only a part of a file stays with it.
    }, pixelData.buffer.byteLength === pixelData.byteLength ? [pixelData.buffer] : []), {`,
  }),
  // What comes back has its type already. (e2e/memory.test.ts: “leaves no copies”)
  mend('kept-pixels', /dicom-image-loader\/dist\/esm\/imageLoader\/setPixelDataType\.js$/, {
    'if (TypedArray) {': `
      if ([TypedArray, Float32Array].some(type => type && imageFrame.pixelData instanceof type)) return;
      if (TypedArray) {`,
  }),
  // What is drawn. (e2e/memory.test.ts: “leaves no copies”)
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
 * under this patient's name. (e2e/reading-images.test.ts: “nobody sees the image before”, jpeg-2000)
 */
const freshDecoders = () =>
  mend('fresh-decoders', /dicom-image-loader\/dist\/esm\/shared\/decoders\/decodeJPEG(2000|Baseline8Bit|LS|XL)\.js$/, {
    'const decoder = local.decoder;': `
      const Decoder = local.decoder.constructor;
      local.decoder.delete();
      const decoder = (local.decoder = new Decoder());`,
  })

/**
 * The decoder of JPEG 2000 would lose all values below 0 of signed images of 8 bits.
 * (e2e/reading-images.test.ts: “every way of packing pixels”, jpeg-2000-signed-bytes)
 */
const signedBytes = () =>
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

/**
 * Colours that JPEG-LS packs one after the other come out so, but would be taken for what the file says of them.
 * (e2e/reading-images.test.ts: “every way of packing pixels”, jpeg-ls-planes)
 */
const packedColours = () =>
  mend('packed-colours', /dicom-image-loader\/dist\/esm\/shared\/decoders\/decodeJPEGLS\.js$/, {
    'const encodeOptions = {': `const encodeOptions = {
      planarConfiguration: interleaveMode ? 0 : 1,`,
  })

/** What goes wrong once an image is unpacked would reach nobody: who waits for it would wait for ever. */
const answeredImages = () => [
  // (e2e/reading-images.test.ts: “what is damaged is named where it is”)
  mend('answered-images', /dicom-image-loader\/dist\/esm\/imageLoader\/createImage\.js$/, {
    'resolve(image);\n        }, reject);': 'resolve(image);\n        }).catch(reject);',
  }),
  // Without a mark in the JPEG, the browser would also mix up its colours.
  // (e2e/reading-images.test.ts: “every way of packing pixels”, jpeg-unmarked)
  mend('answered-photos', /dicom-image-loader\/dist\/esm\/imageLoader\/decodeJPEGBaseline8BitColor\.js$/, {
    "import getMinMax from '../shared/getMinMax.js';": `
      import getMinMax from '../shared/getMinMax.js';
      import { markColours } from ${JSON.stringify(JPEG_COLOURS)};`,
    'new Blob([pixelData]': 'new Blob(markColours(pixelData, imageFrame.photometricInterpretation)',
    'img.onload = function () {': 'img.onload = function () { try {',
    'resolve(imageFrame);': 'resolve(imageFrame); } catch (error) { reject(error); }',
  }),
]

/**
 * A packed file is unpacked before Cornerstone gets it, which would do it again, and hold up the page meanwhile.
 * (e2e/reading-images.test.ts: “every way of packing pixels”, deflated)
 */
const unpackedFiles = () =>
  mend('unpacked-files', /dicom-image-loader\/dist\/esm\/imageLoader\/wadouri\/parseDicomWithInflater\.js$/, {
    "import pako from 'pako';": '',
    'const deflated = byteArray.slice(position);': 'return byteArray;',
    'const inflated = pako.inflateRaw(deflated);': 'const inflated = byteArray;',
  })

/**
 * A packed image would get as much room as it likes: it gets what its pixels take.
 * (e2e/reading-images.test.ts: “pixels that would unpack to more than their file tells”)
 */
const unpackedFrames = () =>
  mend('unpacked-frames', /dicom-image-loader\/dist\/esm\/shared\/decoders\/decodeDeflatedFrame\.js$/, {
    "import pako from 'pako';": `
      import { inflate } from ${JSON.stringify(INFLATE)};
      import { nativeFrameLength } from './nativeFrameBytes.js';`,
    'pako.inflateRaw(new Uint8Array(pixelData.buffer, pixelData.byteOffset, pixelData.length))':
      'inflate(pixelData, nativeFrameLength(imageFrame) + 1)', // its end may be filled up
  })

/**
 * A small lossless JPEG that claims to be large would keep its decoder busy for hours, and others waiting.
 * (e2e/reading-images.test.ts: “pixels that would unpack to more than their file tells”)
 */
const sizedJpegs = () =>
  mend('sized-jpegs', /dicom-image-loader\/dist\/esm\/shared\/decoders\/decodeJPEGLossless\.js$/, {
    'const local = {': `import { checkPackedSize } from ${JSON.stringify(PACKED_SIZE)};
      const local = {`,
    'const decoder = new local.DecoderClass();': `
      const decoder = new local.DecoderClass();
      const { frame } = decoder, { read } = frame;
      frame.read = stream => {
        read.call(frame, stream);
        checkPackedSize({ width: frame.dimX, height: frame.dimY, parts: frame.numComp }, imageFrame);
      };`,
  })

/**
 * The same of JPEG 2000, which would take all memory.
 * (e2e/reading-images.test.ts: “pixels that would unpack to more than their file tells”)
 */
const sizedStreams = () =>
  mend('sized-streams', /dicom-image-loader\/dist\/esm\/shared\/decoders\/decode(JPEG2000|HTJ2K)\.js$/, {
    'const local = {': `import { checkStreamSize } from ${JSON.stringify(PACKED_SIZE)};
      const local = {`,
    'const encodedBufferInWASM = decoder': `checkStreamSize(compressedImageFrame, imageInfo);
      const encodedBufferInWASM = decoder`,
  })

/**
 * Images of one bit for each pixel lie one after the other; the next one may begin in the middle of a byte.
 * (e2e/reading-images.test.ts: “images of single bits begin where the one before ends”)
 */
const singleBits = () =>
  mend('single-bits', /dicom-image-loader\/dist\/esm\/imageLoader\/wadouri\/unpackBinaryFrame\.js$/, {
    'const bytePos = Math.floor(i / 8);': 'const bit = frameOffset * 8 + i;',
    'byteArray[bytePos + frameOffset]': 'byteArray[Math.floor(bit / 8)]',
    'const bitPos = i % 8;': 'const bitPos = bit % 8;',
  })

/**
 * Of files with turned bytes, such images would not be read at all: each bit has a byte of its own by then.
 * (e2e/reading-images.test.ts: “images of single bits begin where the one before ends”)
 */
const turnedBits = () =>
  mend('turned-bits', /dicom-image-loader\/dist\/esm\/shared\/decoders\/decodeBigEndian\.js$/, {
    'imageFrame.bitsAllocated === 8': 'imageFrame.bitsAllocated <= 8',
  })

/**
 * Of what one tile shows, vtk.js also builds what it needs for others that draw in the same place. Where none of it was ever
 * drawn, there is nothing to clear away: it would fail at that with each picture, and all tiles would keep what they show.
 * (e2e/weak-graphics.test.ts: “whatever is done to them”)
 */
const neverDrawnImages = () =>
  mend('never-drawn-images', /vtk\.js\/Rendering\/OpenGL\/ImageMapper\.js$/, {
    'model.openGLTexture.releaseGraphicsResources(renderWindow);':
      'model.openGLTexture?.releaseGraphicsResources(renderWindow);',
  })

/** For what runs in the page. */
export const mendedPage = () =>
  [
    ...[answeredImages(), singleBits(), unpackedFiles(), handedOverPixels(), neverDrawnImages()],
    ...[pdf.quickLists(/legacy\/build\/pdf\.mjs$/), pdf.shortDrawings(), pdf.shortMemories()],
    ...[pdf.enlargedMasks(), pdf.passingPaths(), pdf.keptPrints(), pdf.fewLayers(), pdf.keptNumbers()],
  ].flat()

/** For what unpacks images and reads documents beside it. */
export const mendedWorkers = () => [
  twelveBitJpeg(),
  fineValues(),
  handedOverImages(),
  freshDecoders(),
  signedBytes(),
  packedColours(),
  sizedJpegs(),
  sizedStreams(),
  turnedBits(),
  unpackedFrames(),
  pdf.quickLists(/legacy\/build\/pdf\.worker\.mjs$/),
  pdf.shortDocuments(),
  pdf.singlePictures(),
  pdf.smallerPictures(),
  pdf.joinedNumbers(),
]
