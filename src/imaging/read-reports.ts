import { DicomParserService } from './dicom-parser-service'
import { openSeries } from './series-files'
import type { SrDocument } from './sr-document'

/** Fails when the file can't be read. */
export async function readReport(content: Blob): Promise<SrDocument> {
  const service = new DicomParserService()
  await service.parse(content)
  return service.parseSR()
}

/** All structured reports of a series, in their order. Fails when one of them can't be read. */
export async function readReports(archive: Blob): Promise<SrDocument[]> {
  const files = await openSeries(archive)
  return Promise.all(files.map(({ content }) => readReport(content)))
}
