/*
 * Builds a peer connection with media and a data channel, creates an offer, waits for network
 * candidates and closes everything again. Progress goes to the start-up log if there is one.
 * Errors are logged and not passed on, so a caller can await it without handling failure.
 */
import { Environment } from 'src/core/environment/environment'
import { buildIceConfig } from 'src/core/webrtc/ice-config'

const GATHERING_LIMIT_MS = 5000

/** The first peer connection of a process is slow. A throw-away one takes that wait before anybody calls. */
export async function warmUpWebRTC(username: string, password: string): Promise<void> {
  const step = (name: string) => globalThis.INIT_LOGGER?.log(name)
  let connection: RTCPeerConnection | undefined
  step('warmUpWebRTC START')
  try {
    connection = new RTCPeerConnection(buildIceConfig(Environment.turnHostsQmails[0], username, password))
    for (const kind of ['audio', 'audio', 'video', 'video']) connection.addTransceiver(kind, { direction: 'sendrecv' })
    connection.createDataChannel('warmup')
    connection.addEventListener('icecandidate', ({ candidate }) => {
      if (candidate) step(`warmup candidate ${JSON.stringify(candidate)}`)
    })
    // Setting the local description starts the gathering, so the transceivers, the channel and the
    // candidate listener have to come before it.
    await connection.setLocalDescription(await connection.createOffer())
    await waitForCandidates(connection)
  } catch (error) {
    console.error('Warm-up of peer connections:', error)
  } finally {
    // Still undefined if the constructor threw.
    connection?.close()
    step('warmUpWebRTC COMPLETE')
  }
}

function waitForCandidates(connection: RTCPeerConnection): Promise<void> {
  return new Promise(resolve => {
    // Resolves rather than rejects, so slow gathering simply ends the wait after 5000 ms.
    const timer = setTimeout(resolve, GATHERING_LIMIT_MS)
    connection.addEventListener('icegatheringstatechange', () => {
      if (connection.iceGatheringState !== 'complete') return
      clearTimeout(timer)
      resolve()
    })
  })
}
