/** A camera or microphone for tests, which notes whether it is still on. */
export class TestTrack extends EventTarget {
  readyState = 'live'
  enabled = true
  constructor(readonly kind = 'video') {
    super()
  }
  stop() {
    this.readyState = 'ended'
  }
  /** Its cable is pulled out. */
  unplug() {
    this.stop()
    this.dispatchEvent(new Event('ended'))
  }
}

export function createTestStream(...kinds: string[]) {
  const tracks = kinds.map(kind => new TestTrack(kind))
  const list = (kind: string) => () => tracks.filter(track => track.kind === kind)
  const stream = { getTracks: () => tracks, getVideoTracks: list('video'), getAudioTracks: list('audio') }
  return { tracks, stream: stream as unknown as MediaStream }
}
