import { DicomParserService } from './dicom-parser-service'
import type { SrDocument } from './sr-document'

/** Fails when the file can't be read. */
export async function readReport(content: Blob): Promise<SrDocument> {
  const service = new DicomParserService()
  await service.parse(content)
  return service.parseSR()
}
