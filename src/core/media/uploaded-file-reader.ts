/*
 * Reads a file into a data URL and adds what is needed to show it: pages for a PDF, one measured
 * picture for the compressible image types, nothing for others. Both public ways end in `read`,
 * one with the file itself and one with a compressed copy. The compressor is imported here only as
 * a type; its code is loaded when a picture is to be compressed.
 */
import type CompressorType from 'compressorjs'
import { getBase64FromBlob } from '../bytes/data-url'
import { COMPRESSIBLE_IMAGE_TYPES, type PreviewImage, type UploadedFile, UploadMimeType } from './uploaded-file'

export type CompressorOptions = Pick<CompressorType.Options, 'quality' | 'checkOrientation' | 'maxWidth' | 'maxHeight'>

type Page = Omit<PreviewImage, 'id'>

/** Draws the pages of a PDF document. Whoever brings a renderer sets it; without one, documents have no previews. */
export const pdfPages: { render?: (file: Blob, id?: string) => Promise<Page[]> } = {}

/**
 * The natural size is known once `decode` has finished; for a broken picture it rejects, and the
 * whole read with it.
 */
async function measureImage(src: string): Promise<Page> {
  const image = new Image()
  image.src = src
  await image.decode()
  return { src, width: image.naturalWidth, height: image.naturalHeight }
}

/** Turns a file into what forms keep of it. */
export class UploadedFileReader {
  constructor(
    private readonly blob: Blob,
    private readonly name: string,
    private readonly id?: string,
  ) {}

  /**
   * Compares the whole string, so a type with parameters, or an empty one, is `Unknown`.
   */
  static getFileType({ type }: Blob): UploadMimeType {
    return Object.values(UploadMimeType).find(known => known === type) ?? UploadMimeType.Unknown
  }

  getUploadedFile(): Promise<UploadedFile> {
    return this.read(this.blob, this.id ?? crypto.randomUUID())
  }

  async getCompressedImage(options: CompressorOptions = {}): Promise<UploadedFile> {
    const { default: Compressor } = await import('compressorjs')
    const compressed = await new Promise<Blob>((success, error) => {
      new Compressor(this.blob, { ...options, success, error })
    })
    // The copy gets a new id, and its type and size are read from itself; only the name is that of
    // the original.
    return this.read(compressed, crypto.randomUUID())
  }

  private async read(blob: Blob, id: string): Promise<UploadedFile> {
    const type = UploadedFileReader.getFileType(blob)
    const base64 = await getBase64FromBlob(blob)
    let pages: Page[] = []
    // Without content there is nothing to draw, and a PDF without a renderer ends with no pages
    // instead of an error.
    if (base64 && type === UploadMimeType.ApplicationPdf) pages = (await pdfPages.render?.(blob, this.id)) ?? []
    else if (base64 && COMPRESSIBLE_IMAGE_TYPES.includes(type)) pages = [await measureImage(base64)]
    const previewImages = pages.map(page => ({ id: crypto.randomUUID(), ...page }))
    return { id, name: this.name, size: blob.size, type, base64, previewImages }
  }
}
