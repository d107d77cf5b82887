// Reads the documents that are shown together.
import { freeMemory } from 'src/core/bytes/free-memory'
import 'pdfjs-dist/legacy/build/pdf.worker.mjs'

Object.assign(globalThis, { freeMemory }) // for what mended-pdf.ts adds
