import { pdfPages } from 'src/core/media/uploaded-file-reader'

// As the app does it: the kit itself knows no files.
pdfPages.render = async (file, id) => (await import('src/storage/media/pdf-pages')).getPdfPages(file, id)
