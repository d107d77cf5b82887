// Changes the code of PDF.js while the app is built; see mended-libraries.ts.
import { mend } from './mend.ts'

/**
 * Where a browser adds wrongly to lists that are read-only or billions long, PDF.js would replace how all lists of the page
 * grow, by what takes many times as long. (scripts/vite/short-documents.test.ts: “lists grow as quickly as before”)
 */
export const quickLists = (file: RegExp) =>
  mend('quick-lists', file, {
    'var FORCED = INCORRECT_TO_LENGTH || !properErrorOnNonWritableLength();': 'var FORCED = false;',
  })

/**
 * A PDF holds its patterns and the letters of its own fonts once, and the page draws them wherever they are used, without a
 * pause. Where patterns are filled with others, or letters are large pictures, 2 kB would hold up the window for ever: what is
 * repeated between two pauses is counted, in commands. (scripts/vite/short-documents.test.ts: “a page that repeats”)
 */
export const shortDrawings = () =>
  mend('short-drawings', /pdfjs-dist\/legacy\/build\/pdf\.mjs$/, {
    // All that draws a document shares what gives it its canvases. One of 50 points takes as long as a command.
    'create(width, height) {': `room = 1e6;
      create(width, height) {
      this.room -= (width * height) / 50;`,
    'graphics.groupLevel = owner.groupLevel;': `graphics.groupLevel = owner.groupLevel;
      owner.canvasFactory.room -= 1000;`,
    'const argsArrayLen = argsArray.length;': `const argsArrayLen = argsArray.length;
      const { canvasFactory } = this;
      if (continueCallback) canvasFactory.room = 1e6;
      else canvasFactory.room -= argsArrayLen + 100;
      const checkRoom = () => {
        if (!continueCallback && !(canvasFactory.room >= 0)) throw new Error('Too much to draw');
      };
      checkRoom();`,
    'fnId = fnArray[i];': `checkRoom();
          fnId = fnArray[i];`,
    'constructPath(opIdx, op, data, minMax) {': `constructPath(opIdx, op, data, minMax) {
      if (minMax) this.canvasFactory.room -= data[0].length / 10;`,
    'showText(opIdx, glyphs) {': `showText(opIdx, glyphs) {
      this.canvasFactory.room -= glyphs.length;`,
    // Thousands of triangles can each cover the whole page.
    'drawTriangle(data, context, i, i + 1, i + 2, i, i + 1, i + 2);': `
          const [x1, y1, x2, y2, x3, y3] = this._posData.subarray(2 * i, 2 * i + 6);
          const points = Math.abs((x2 - x1) * (y3 - y1) - (x3 - x1) * (y2 - y1)) / scaleX / scaleY / 2;
          const rows = (Math.max(y1, y2, y3) - Math.min(y1, y2, y3)) / scaleY;
          canvasFactory.room -= (points + 3 * rows) / 50;
          if (!(canvasFactory.room >= 0)) throw new Error('Too much to draw');
          drawTriangle(data, context, i, i + 1, i + 2, i, i + 1, i + 2);`,
    'drawImageAtIntegerCoords(ctx, scaled.img, 0, 0, scaled.paintWidth, scaled.paintHeight, 0, -height, width, height);': `
      const [drawnWidth, drawnHeight] = drawImageAtIntegerCoords(ctx, scaled.img, 0, 0, scaled.paintWidth, scaled.paintHeight, 0, -height, width, height);
      this.canvasFactory.room -= (scaled.paintWidth * scaled.paintHeight + drawnWidth * drawnHeight) / 2000;`,
    // After a command that repeats much, others have their turn at once, unless it took no time.
    'argsArrayLen - i > EXECUTION_STEPS && ': '',
    '++steps > EXECUTION_STEPS': '(++steps > EXECUTION_STEPS || !(canvasFactory.room >= 9e5))',
    'return i;\n          }\n          steps = 0;': `return i;
          }
          canvasFactory.room = 1e6;
          steps = 0;`,
  })

/**
 * PDF.js keeps each mask as it was drawn, for the next time: a small one could fill the memory in a thousand sizes.
 * (scripts/vite/short-documents.test.ts: “a mask in many sizes”)
 */
export const shortMemories = () =>
  mend('short-memories', /pdfjs-dist\/legacy\/build\/pdf\.mjs$/, {
    'this._cachedBitmapsMap = new Map();': `this._cachedBitmapsMap = new Map();
      this.pointsToKeep = 2e7;`,
    'const fillCanvas = this.canvasFactory.create(drawnWidth, drawnHeight);': `
      const fillCanvas = this.canvasFactory.create(drawnWidth, drawnHeight);
      if (cache) this.pointsToKeep -= drawnWidth * drawnHeight;
      if (this.pointsToKeep < 0) cache = undefined;`,
  })

/**
 * Groups within groups, and masks that are gone through, each keep a canvas as large as the page: a hundred would fill the memory.
 * (scripts/vite/short-documents.test.ts: “layers of a page”)
 */
export const fewLayers = () =>
  mend('few-layers', /pdfjs-dist\/legacy\/build\/pdf\.mjs$/, {
    'const canvas = this._createCanvas(width, height);': `
      if (width * height > this.pointsLeft) throw new Error('Too much to draw');
      this.pointsLeft -= width * height;
      const canvas = this._createCanvas(width, height);`,
    'canvas.width = canvas.height = 0;\n    canvasAndContext.canvas = null;': `
      this.pointsLeft += canvas.width * canvas.height;
      canvas.width = canvas.height = 0;
      canvasAndContext.canvas = null;`,
    '#enableHWA = false;': `#enableHWA = false;
      pointsLeft = Infinity;`,
    // What a drawing that was broken off has left counts for none after it.
    'const savedFillStyle = this.ctx.fillStyle;\n    this.ctx.fillStyle = background': `
      this.canvasFactory.pointsLeft = 4e7 + 6 * width * height;
      const savedFillStyle = this.ctx.fillStyle;
      this.ctx.fillStyle = background`,
    'this.smaskGroupCanvases.push(scratchCanvas);': `
      const states = [this.current, ...this.stateStack].map(({ activeSMask }) => activeSMask);
      const used = new Set([this.tempSMask, ...this.smaskStack, ...states].map(mask => mask?.canvas));
      for (const entry of this.smaskGroupCanvases) if (!used.has(entry.canvas)) this.canvasFactory.destroy(entry);
      this.smaskGroupCanvases = this.smaskGroupCanvases.filter(({ canvas }) => canvas);
      this.smaskGroupCanvases.push(scratchCanvas);`,
  })

/**
 * PDF.js would draw the whole of a mask in the size that it has on the screen. The letters of many scans are masks: enlarged, they
 * would take a gigabyte, or vanish where browsers draw nothing on canvases of more than 4096 × 4096 points.
 * (scripts/vite/short-documents.test.ts: “much enlarged”)
 */
export const enlargedMasks = () =>
  mend('enlarged-masks', /pdfjs-dist\/legacy\/build\/pdf\.mjs$/, {
    'paintImageMaskXObject(opIdx, img) {': `paintEnlarged(opIdx, img, transforms) {
      const [a, b, c, d] = Util.transform(getCurrentTransform(this.ctx), transforms[0]);
      if ((Math.abs(a) + Math.abs(c)) * (Math.abs(b) + Math.abs(d)) < 2 ** 24) return false;
      this.canvasFactory.room -= 3e5 * transforms.length; // see short-drawings
      this.paintImageMaskXObjectGroup(opIdx, transforms.map(transform => ({ ...img, transform })));
      return true;
    }
    paintImageMaskXObject(opIdx, img) {
      if (this.paintEnlarged(opIdx, img, [[1, 0, 0, 1, 0, 0]])) return;`,
    'paintImageMaskXObjectRepeat(opIdx, img, scaleX, skewX = 0, skewY = 0, scaleY, positions) {': `
    paintImageMaskXObjectRepeat(opIdx, img, scaleX, skewX = 0, skewY = 0, scaleY, positions) {
      const places = Array.from({ length: positions.length / 2 }, (_, i) => positions.subarray(2 * i, 2 * i + 2));
      if (this.paintEnlarged(opIdx, img, places.map(place => [scaleX, skewX, skewY, scaleY, ...place]))) return;`,
  })

/**
 * PDF.js makes an object of each path and keeps it: those of a plan would take most of its memory, and long after it is drawn.
 * (scripts/vite/short-documents.test.ts: “leaves no path of its own”)
 */
export const passingPaths = () =>
  mend('passing-paths', /pdfjs-dist\/legacy\/build\/pdf\.mjs$/, {
    // Those of patterns and letters are drawn again and again.
    'this._pathCache = operatorList.pathCache ?? ': `
      this._pathCache = continueCallback ? { get() {}, set() {} } : operatorList.pathCache ?? `,
    'function makePathFromDrawOPS(data) {\n  const path = new Path2D();': `
    /** A path may be the numbers that it is made of. */
    function drawPath(ctx, way, path, ...rule) {
      if (!ArrayBuffer.isView(path)) return ctx[way](path, ...rule);
      ctx.beginPath();
      makePathFromDrawOPS(path, ctx);
      ctx[way](...rule);
      ctx.beginPath();
    }
    function makePathFromDrawOPS(data, path = new Path2D()) {`,
    'constructPath(opIdx, op, data, minMax) {': `isPlain(op) {
      // Patterns and letters keep theirs: the next time it may be drawn in another way.
      if (this.pendingClip || this._pathCache instanceof Map) return false;
      if (op === OPS.fill || op === OPS.eoFill) return !this.current.patternFill;
      if (op !== OPS.stroke || typeof this.current.strokeColor !== 'string') return false;
      const [scaleX, scaleY] = this.getScaleForStroking();
      return scaleX === scaleY;
    }
    constructPath(opIdx, op, data, minMax) {`,
    'path = makePathFromDrawOPS(data[0]);\n      this._pathCache': `
      path = ArrayBuffer.isView(data[0]) && this.isPlain(op) ? data[0] : makePathFromDrawOPS(data[0]);
      this._pathCache`,
    'ctx.stroke(path);\n      return;': `drawPath(ctx, 'stroke', path);
      return;`,
    'ctx.fill(path, "evenodd");': `drawPath(ctx, 'fill', path, 'evenodd');`,
    'ctx.fill(path);\n      }\n    }\n    if (needRestore) {': `drawPath(ctx, 'fill', path);
      }
    }
    if (needRestore) {`,
  })

/**
 * Once a page is drawn as for a print, PDF.js would forget what it lacks before anybody can ask. Whoever draws it clears it away.
 * (scripts/vite/short-documents.test.ts: “learns whether it is whole”)
 */
export const keptPrints = () =>
  mend('kept-prints', /pdfjs-dist\/legacy\/build\/pdf\.mjs$/, {
    'if (intentPrint) {\n        this.#pendingCleanup = true;\n      }': '',
  })

/**
 * A few packed bytes of a PDF can hold a hundred million numbers, names or letters: the window would end with the worker that
 * reads them. Of one object or page none has nearly as many; only pictures unpack to more, and say to how much.
 * (e2e/hostile-files.test.ts: “no file that somebody sends”)
 *
 * PDF.js passes over what it can't read, and a page would look whole without it. So whoever draws it learns of a refusal as of
 * a picture that is missing. (scripts/vite/short-documents.test.ts: “a page says whether it is cut short”)
 */
export const shortDocuments = () =>
  mend('short-documents', /pdfjs-dist\/legacy\/build\/pdf\.worker\.mjs$/, {
    // A FormatError would end a packed text as if it were over.
    'class AbortException extends BaseException {': `class Refusal extends BaseException {
      static readers = new Set();
      // What can't be read at all may belong to each page that is being read.
      constructor(message, reader) {
        super(message, 'Refusal');
        for (const { handler, pageProxyId } of reader ? [reader] : Refusal.readers)
          handler.send('obj', ['refused', pageProxyId, 'Image', null]);
      }
    }
    class AbortException extends BaseException {`,
    'const task = new WorkerTask(`GetOperatorList: page ${pageIndex}`);': `
      const task = new WorkerTask('GetOperatorList');
      const reader = { handler, pageProxyId };
      Refusal.readers.add(reader);
      task.finished.then(() => Refusal.readers.delete(reader));`,
    // All that a page draws is kept: it may have 800,000 commands, or lines and texts of eight million numbers and letters.
    'this._regionalImageCache = new RegionalImageCache();': `
      this._regionalImageCache = new RegionalImageCache();
      // What needs only small pictures is a preview, which needs no page of so much, either.
      let room = this.options.canvasMaxAreaInBytes === 8e6 ? 2e6 : 8e6;
      this.take = amount => {
        room -= amount;
        if (room < 0) throw new Refusal('Too much to draw', this);
      };`,
    'let args = operation.args;\n        let fn = operation.fn;': `
      let args = operation.args;
      let fn = operation.fn;
      if (fn === OPS.save) self.take(preprocessor.savedStatesDepth); // each frame goes through all of them
      if (fn === OPS.restore) self.take(-preprocessor.savedStatesDepth - 1);
      if (fn < OPS.moveTo || fn > OPS.rectangle) self.take(10);`,
    'self.buildPath(fn, args, stateManager.state);': `
      const path = stateManager.state.pathBuffer;
      const { length } = path;
      self.buildPath(fn, args, stateManager.state);
      self.take(path.length > 3e6 ? Infinity : path.length - length); // while one grows, it takes several times its size`,
    'const font = state.font;\n    const glyphs': `this.take(5 * chars.length);
      const font = state.font;
      const glyphs`,
    // During one command nobody else has a turn.
    'operatorList.addOp(fn, args);\n      }\n      if (stop) {': `
        let start = 0;
        if (fn === OPS.showText)
          for (; args[0].length - start > 1e4; start += 1e4) operatorList.addOp(fn, [args[0].slice(start, start + 1e4)]);
        operatorList.addOp(fn, start ? [args[0].slice(start)] : args);
      }
      if (stop) {`,
    'readCoordinate() {': `corners = 0;
      readCoordinate() {
        if (++this.corners > 1e6) throw new Refusal('Too many corners');`,
    '_buildFigureFromPatch(index) {': `_buildFigureFromPatch(index) {
        if (this.coords.length > 1e6) throw new Refusal('Too many corners');`,
    // To select it, a text is read once more.
    'const glyphs = font.charsToGlyphs(chars);\n      const scale': `
      if (chars.length > 3e5) throw new FormatError('Too long a text');
      const glyphs = font.charsToGlyphs(chars);
      const scale`,
    // A letter may be made of others, and these of others.
    'this.cmds.push(cmd, ...args);': `
      if (this.cmds.length > 1e6) throw new Refusal('Too large a letter');
      this.cmds.push(cmd, ...args);`,
    // A page can name one mark a million times.
    'const annotationPromises = [];': `const annotationPromises = [];
      this.lacksMarks = annots.length > 2000;
      annots = annots.slice(0, 2000);`,
    // Read all at once, their drawings would lie here together.
    'opListPromises.push(annotation.getOperatorList(': 'opListPromises.push(() => annotation.getOperatorList(',
    'const opLists = await Promise.all(opListPromises);': '',
    'for (const {\n      opList,\n      separateForm,\n      separateCanvas\n    } of opLists) {': `
    for (const read of opListPromises) {
      await pageOpList.ready;
      const { opList, separateForm, separateCanvas } = await read();`,
    // They are kept, while what a page lacks is forgotten as soon as it has left the window.
    'newAnnotationsPromise]);\n    if (newAnnotations) {': `newAnnotationsPromise]);
    if (this.lacksMarks) new Refusal('Too many marks', { handler, pageProxyId });
    if (newAnnotations) {`,
    // Each new name, command word and reference is kept until the document closes, as is each object that was read.
    'const CmdCache = new Map();': `const CmdCache = new Map();
      let wordRoom = 2e7;
      function takeWord({ length }) {
        if (length + 10 > wordRoom) throw new Refusal('Too many names');
        wordRoom -= length + 10;
      }`,
    'CmdCache.clear();': 'CmdCache.clear(); wordRoom = 2e7;',
    'n = new Name(name);': 'takeWord(name); n = new Name(name);',
    'c = new Cmd(cmd);': 'takeWord(cmd); c = new Cmd(cmd);',
    'ref = new Ref(str, num, gen);': 'takeWord(str); ref = new Ref(str, num, gen);',
    'getCatalogObj() {': `room = 2e7;
      keep(parser) {
        this.room -= 10 + parser.taken;
        if (this.room < 0) throw new Refusal('Too many objects');
      }
      getCatalogObj() {`,
    'this.#cacheMap.set(num, xrefEntry);': 'this.keep(parser); this.#cacheMap.set(num, xrefEntry);',
    'entry.gen === i) {\n        this.#cacheMap.set(num, obj);': `entry.gen === i) {
        this.keep(parser);
        this.#cacheMap.set(num, obj);`,
    'class Parser {': `class Parser {
      taken = 0;
      take(value) {
        this.taken += value instanceof Dict ? 10 : Array.isArray(value) ? 4 : 1;
        if (this.taken > 2e6) throw new Refusal('Too long a list');
        return value;
      }`,
    'array.push(this.getObj(cipherTransform))': 'array.push(this.take(this.getObj(cipherTransform)))',
    'dict.set(key, this.getObj(cipherTransform))': 'dict.set(key, this.take(this.getObj(cipherTransform)))',
    'let charBuffered = false;': `let charBuffered = false;
      if (strBuf.length > 5e6) throw new Refusal('Too long a text');`,
    'digit = toHexDigit(ch);\n        if (digit === -1) {': `digit = toHexDigit(ch);
        if (strBuf.length > 5e6) throw new Refusal('Too long a text');
        if (digit === -1) {`,
    '!specialChars[ch]) {\n      if (ch === 0x23) {': `!specialChars[ch]) {
      if (strBuf.length > 5e6) throw new Refusal('Too long a name');
      if (ch === 0x23) {`,
    'let size = this.minBufferLength;': `
      if (requested > 2 ** 27 + (this.wanted ?? 0)) throw new Refusal('It unpacks to too much');
      let size = this.minBufferLength;`,
    'this.ensureBuffer(pos + length);': `this.wanted = pos + length;
      this.ensureBuffer(pos + length);`,
    // Of what it gets at once, a browser unpacks all at once.
    'writer.write(bytes).catch(() => {});': `
      for (let at = 0; at < bytes.length; at += 2 ** 14)
        writer.write(bytes.subarray(at, at + 2 ** 14)).catch(() => {});`,
    // The size of a picture is known: it needn't lie here in pieces and as a whole.
    'const chunks = [];\n      let totalLength = 0;': `const chunks = [];
      const whole = this.wanted ? new Uint8Array(Math.min(this.wanted, 1100 * bytes.length)) : null;
      this.passing = whole;
      let totalLength = 0;`,
    'chunks.push(chunk);\n        totalLength += chunk.byteLength;': `
        const { byteLength } = chunk;
        if (!whole) chunks.push(chunk);
        else {
          if (totalLength < whole.length) whole.set(chunk.subarray(0, whole.length - totalLength), totalLength);
          globalThis.freeMemory?.(chunk.buffer);
        }
        totalLength += byteLength;
        if (totalLength > 2 ** 25 + (this.wanted ?? 0)) {
          await reader.cancel();
          throw new FormatError('It unpacks to too much'); // then it is unpacked here, as far as somebody reads it
        }`,
    'if (chunks.length === 1) {': `
      if (whole) return { decompressed: whole.subarray(0, totalLength), compressed: bytes };
      if (chunks.length === 1) {`,
    'async asyncGetBytes(decodedLength = 0) {': `async asyncGetBytes(decodedLength = 0) {
      this.wanted = decodedLength;`,
  })

/**
 * Of a picture that is made smaller (see pdf-file.ts), PDF.js would unpack all points first: black ones of a few kB take gigabytes.
 * It would halve the sides until it fits, which is too small for a plan to be read.
 * (e2e/hostile-files.test.ts: “no file that somebody sends”)
 */
export const smallerPictures = () =>
  mend('smaller-pictures', /pdfjs-dist\/legacy\/build\/pdf\.worker\.mjs$/, {
    'static getReducePower(': `static getSmallerSize(width, height) {
      const { MAX_DIM, MAX_AREA } = this;
      const factor = Math.max(width / MAX_DIM, height / MAX_DIM, Math.sqrt((width * height) / MAX_AREA));
      return [width, height].map(side => Math.max(1, Math.floor(side / factor)));
    }
    static getReducePower(`,
    'if (maxImageSize !== -1 && w * h > maxImageSize) {': `
      if (w * h > 3e8) throw new Refusal('Too large a picture', this);
      if (maxImageSize !== -1 && w * h > maxImageSize) {`,
    // Unpacked, a scan of A3 in colours at 600 dpi takes as much.
    'this.image.reset();\n    this.image.drawWidth': `
      if (length > 2.2e8) throw new Refusal('Too large a picture');
      this.image.reset();
      this.image.drawWidth`,
    'if (kind && drawWidth === originalWidth': 'if (kind && !mustBeResized && drawWidth === originalWidth',
    'await this._fillDownscaledRgba(rgba, width, height);\n        return this.createBitmap(ImageKind.RGBA_32BPP, width, height, rgba);': `
        await this._fillDownscaledRgba(rgba, width, height);
        this.freePassing();
        const small = this.createBitmap(ImageKind.RGBA_32BPP, width, height, rgba);
        globalThis.freeMemory?.(rgba.buffer);
        return small;`,
    // Both at once would take twice as much, and a worker that has nothing to do keeps it.
    'ctx.putImageData(imgData, 0, 0);\n    const bitmap = canvas.transferToImageBitmap();': `
      ctx.putImageData(imgData, 0, 0);
      if (kind !== ImageKind.RGBA_32BPP) globalThis.freeMemory?.(imgData.data.buffer);
      const bitmap = canvas.transferToImageBitmap();`,
    'ctx.putImageData(imgData, 0, 0);\n      const bitmap = canvas.transferToImageBitmap();': `
      ctx.putImageData(imgData, 0, 0);
      globalThis.freeMemory?.(imgData.data.buffer);
      const bitmap = canvas.transferToImageBitmap();`,
    'async createImageData(forceRGBA': `freePassing() {
      const { passing } = this.image;
      if (passing) globalThis.freeMemory?.(passing.buffer);
      this.image.passing = null;
    }
    async createImageData(forceRGBA`,
    'imgData = await imageObj.createImageData(false, isOffscreenCanvasSupported);': `
      imgData = await imageObj.createImageData(false, isOffscreenCanvasSupported);
      if (imgData.bitmap) imageObj.freePassing();`,
    'const reducePower = ImageResizer.getReducePower(drawWidth, drawHeight);': '',
    'const width = Math.max(1, drawWidth >> reducePower);\n      const height = Math.max(1, drawHeight >> reducePower);':
      'const [width, height] = ImageResizer.getSmallerSize(drawWidth, drawHeight);',
    'const data = new Uint8ClampedArray(width * height * 4);\n        convertBlackAndWhiteToRGBA({': `
        const [newWidth, newHeight] = ImageResizer.getSmallerSize(width, height);
        const small = new ImageData(newWidth, newHeight);
        const rowSize = (width + 7) >> 3;
        const clear = inverseDecode ? 0 : 1;
        for (let row = 0, i = 3; row < newHeight; row++) {
          const [top, bottom] = [row, row + 1].map(place => Math.floor((place * height) / newHeight));
          for (let column = 0; column < newWidth; column++, i += 4) {
            const left = Math.floor((column * width) / newWidth);
            const right = Math.floor(((column + 1) * width) / newWidth);
            let painted = 0;
            for (let y = top; y < bottom; y++)
              for (let x = left; x < right; x++)
                if ((((imgArray[y * rowSize + (x >> 3)] ?? 255) >> (7 - (x & 7))) & 1) !== clear) painted++;
            small.data[i] = (255 * painted) / ((bottom - top) * (right - left));
          }
        }
        const canvas = new OffscreenCanvas(newWidth, newHeight);
        canvas.getContext('2d').putImageData(small, 0, 0);
        globalThis.freeMemory?.(small.data.buffer);
        return { data: null, width: newWidth, height: newHeight, interpolate, bitmap: canvas.transferToImageBitmap() };
        const data = new Uint8ClampedArray(width * height * 4);
        convertBlackAndWhiteToRGBA({`,
  })

/**
 * PDF.js joins up to a thousand pictures to one command, during which nobody else has a turn: large ones are left alone.
 * (scripts/vite/short-documents.test.ts: “large pictures one by one”)
 */
export const singlePictures = () =>
  mend('single-pictures', /pdfjs-dist\/legacy\/build\/pdf\.worker\.mjs$/, {
    'return fnArray[i] === OPS.paintImageMaskXObject;': `
      if (fnArray[i] !== OPS.paintImageMaskXObject) return false;
      return context.argsArray[i][0].width * context.argsArray[i][0].height < 1e5;`,
    'return argsArray[iFirstTransform][1] === 0 && argsArray[iFirstTransform][2] === 0;': `
      const [, width, height] = argsArray[iFirstTransform + 1];
      return argsArray[iFirstTransform][1] === 0 && argsArray[iFirstTransform][2] === 0 && width * height < 1e5;`,
  })

/**
 * A plan has a million lines, whose numbers would take ten times their size as arrays of their own: those of many lines come
 * and stay in one, until they are drawn. (scripts/vite/short-documents.test.ts: “the lines of a plan share”)
 */
export const joinedNumbers = () =>
  mend('joined-numbers', /pdfjs-dist\/legacy\/build\/pdf\.worker\.mjs$/, {
    'switch (fnArray[i]) {\n        case OPS.paintInlineImageXObject:': `
        if (typeof argsArray[i] === 'number') continue; // its place in the joined numbers
        switch (fnArray[i]) {
        case OPS.paintInlineImageXObject:`,
    'flush(lastChunk = false, separateAnnots = null) {\n    this.optimizer.flush();': `
    joinNumbers() {
      const parts = [];
      let end = 0;
      const add = (i, ...lists) => {
        this.argsArray[i] = end;
        parts.push(...lists);
        for (const { length } of lists) end += length;
      };
      for (const [i, args] of this.argsArray.entries()) {
        if (this.fnArray[i] === OPS.setTextMatrix) add(i, args[0]);
        if (this.fnArray[i] !== OPS.constructPath || !args[2]) continue;
        const [command, [path], box] = args;
        add(i, [command, path.length], path, box);
      }
      const numbers = new Float32Array(end);
      end = 0;
      for (const part of parts) {
        numbers.set(part, end);
        end += part.length;
      }
      return numbers;
    }
    flush(lastChunk = false, separateAnnots = null) {
      this.optimizer.flush();
      const numbers = this.joinNumbers();`,
    'length: this.length\n    }, 1, this._transfers);': `length: this.length,
      numbers,
    }, 1, [...this._transfers, numbers.buffer]);`,
  })

/** The page's part of it. (scripts/vite/short-documents.test.ts: “the lines of a plan share”) */
export const keptNumbers = () =>
  mend('kept-numbers', /pdfjs-dist\/legacy\/build\/pdf\.mjs$/, {
    'class CanvasGraphics {': `class JoinedNumbers {
      constructor(numbers, start) {
        this.numbers = numbers;
        this.start = start;
      }
      read(command) {
        const { numbers, start } = this;
        if (command === OPS.setTextMatrix) return [numbers.subarray(start, start + 6)];
        const end = start + 2 + numbers[start + 1];
        return [numbers[start], [numbers.subarray(start + 2, end)], numbers.subarray(end, end + 4)];
      }
    }
    class CanvasGraphics {`,
    'fnArgs = argsArray[i] ?? null;': `fnArgs = argsArray[i] ?? null;
          if (fnArgs instanceof JoinedNumbers) fnArgs = fnArgs.read(fnId);`,
    'intentState.operatorList.argsArray.push(operatorListChunk.argsArray[i]);': `
      const args = operatorListChunk.argsArray[i];
      const isJoined = typeof args === 'number';
      intentState.operatorList.argsArray.push(isJoined ? new JoinedNumbers(operatorListChunk.numbers, args) : args);`,
  })
