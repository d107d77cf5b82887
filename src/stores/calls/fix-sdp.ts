/** The format that a line such as "a=rtpmap:96 VP8/90000" is about. */
const readFormat = (line: string) => line.slice(line.indexOf(':') + 1).split(' ')[0]

/** In its SDP, Firefox offers feedback for formats that it doesn't describe, which others refuse. Those lines go. */
export function fixFFsdp(sdp: string): string {
  try {
    const sections: string[][] = [[]]
    for (const line of sdp.replace(/\r?\n$/, '').split(/\r?\n/)) {
      if (line.startsWith('m=')) sections.push([])
      sections.at(-1)!.push(line)
    }
    const kept = sections.flatMap(lines => {
      const formats = new Set(lines.filter(line => line.startsWith('a=rtpmap')).map(readFormat))
      return lines.filter(line => {
        const isFine = !line.startsWith('a=rtcp-fb') || formats.has(readFormat(line))
        if (!isFine) console.log('rtcpFb line fixed:', readFormat(line))
        return isFine
      })
    })
    return kept.map(line => `${line}\r\n`).join('')
  } catch (error) {
    console.error('Failed to fix firefox sdp', sdp, error)
    return sdp
  }
}
