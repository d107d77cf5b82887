/*
 * Unpacks the bytes of a file and gives them to a new parser, whose `parse` must finish before
 * `parseSR`.
 */
import { DicomParserService } from './dicom-parser-service'
import type { SrDocument } from './sr-document'
import { unpackBeside } from './unpacked-file'

/** Fails when the file can't be read. */
export async function readReport(content: Blob): Promise<SrDocument> {
  const service = new DicomParserService()
  await service.parse(new Blob([await unpackBeside(await content.arrayBuffer())]))
  return service.parseSR()
}
