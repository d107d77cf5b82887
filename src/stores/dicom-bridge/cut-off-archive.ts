const START = 'PK\x03\x04'
const END = 'PK\x05\x06'
/** The last record and the longest comment that may follow it. */
const END_SIZE = 22 + 0xffff

const readText = async (part: Blob) => new TextDecoder('latin1').decode(await part.arrayBuffer())

/** Whether a ZIP archive lacks its end, as one does that is still being written. */
export const isCutOff = async (blob: Blob): Promise<boolean> =>
  (await readText(blob.slice(0, START.length))) === START && !(await readText(blob.slice(-END_SIZE))).includes(END)
