import { execFileSync } from 'node:child_process'
import { existsSync, readFileSync } from 'node:fs'
import { expect, test } from 'vitest'
import { DicomParserService } from './dicom-parser-service'
import { DICOM_TAGS } from './dicom-tags'

/** Debian's package python3-pydicom brings files of many devices and programs, and reads them by itself. */
const FOLDER = '/usr/lib/python3/dist-packages/pydicom/data'
const READ_ALL = `
import glob, json, os, pydicom, warnings
warnings.simplefilter('ignore')
found = {}
for path in glob.glob('${FOLDER}/**', recursive=True):
    if not os.path.isfile(path) or path.endswith(('.py', '.pyc', '.json', '.txt')): continue
    try: data = pydicom.dcmread(path, stop_before_pixels=True)
    except Exception: continue
    texts = [data.get(tag) for tag in (0x00100010, 0x00100020, 0x00100030, 0x00080020, 0x00081030, 0x00200013, 0x0020000E)]
    found[path] = [str(element.value) if element is not None and element.value is not None else '' for element in texts]
print(json.dumps(found))
`
const TAGS = [
  DICOM_TAGS.PATIENT_NAME,
  DICOM_TAGS.PATIENT_ID,
  DICOM_TAGS.PATIENT_BIRTH_DATE,
  DICOM_TAGS.STUDY_DATE,
  DICOM_TAGS.STUDY_DESCRIPTION,
  DICOM_TAGS.INSTANCE_NUMBER,
  DICOM_TAGS.SERIES_ID,
]
/** Not whole, or not written by the rules: nobody can tell what is missing. */
const REFUSED = [
  'DICOMDIR-nooffset',
  'MR_truncated.dcm',
  'SC_rgb_jpeg.dcm',
  'meta_missing_tsyntax.dcm',
  'nested_priv_SQ.dcm',
  'rtplan_truncated.dcm',
]

test.skipIf(!existsSync(FOLDER))(
  "reads the files of Debian's python3-pydicom as it does (skipped where it isn't installed)",
  async () => {
    const expected: Record<string, string[]> = JSON.parse(
      execFileSync('/usr/bin/python3', ['-c', READ_ALL], { encoding: 'utf8' }),
    )
    const refused: string[] = []
    const found: typeof expected = {}
    for (const path of Object.keys(expected)) {
      const service = new DicomParserService()
      try {
        await service.parse(new Blob([readFileSync(path)]))
        found[path] = TAGS.map(tag => service.getRawString(tag) ?? '')
        // The last group of a name may be left empty; the other program leaves out its sign.
        found[path][0] = found[path][0].replace(/=+$/, '')
      } catch (error) {
        if (!(error as Error).message) throw error
        refused.push(path.split('/').at(-1)!)
        delete expected[path]
      }
    }
    expect(found).toEqual(expected)
    expect(refused.sort()).toEqual(REFUSED)
    expect(Object.keys(found).length).toBeGreaterThan(100)
  },
)
