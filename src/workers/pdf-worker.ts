// Reads a document: each has a worker of its own.
import 'pdfjs-dist/legacy/build/pdf.worker.mjs'
