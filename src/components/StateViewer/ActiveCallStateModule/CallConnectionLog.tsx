/*
 * Shows one call participant as foldable trees: the participant store, its connection store, and
 * the statistics and video sender settings where there are any. Because the component is an
 * observer, it draws again when observable values it read change. The button writes the WebRTC
 * transceivers to the console instead.
 */
import { observer } from 'mobx-react-lite'
import { StreamType } from 'src/core/records/call-enums'
import type { CallParticipantStore } from 'src/stores/calls/call-participant-store'
import { getObservableState } from 'src/stores/debug/observable-state'
import { JsonTree } from '../JsonTree'
import styles from '../StateViewer.module.css'

/** All that is known of one participant and the link to them. */
export const CallConnectionLog = observer(function CallConnectionLog({
  participant,
}: {
  participant: CallParticipantStore
}) {
  const { connection } = participant
  const { oStats, oVideoSendersSettings } = connection
  const { [StreamType.Main]: main, [StreamType.Sharing]: sharing } = oVideoSendersSettings
  // Reads the peer connection at the click and not while drawing, so it logs the link of that
  // moment and does nothing while there is none.
  const logTransceivers = () => {
    if (connection.peerConnection) console.info(connection.peerConnection.getTransceivers())
  }
  return (
    <>
      <JsonTree name="CallParticipantStore" value={getObservableState(participant)} />
      <JsonTree name="CallConnectionStore" value={getObservableState(connection)} />
      {oStats && <JsonTree name="Stats" value={oStats} />}
      {main && <JsonTree name="Main Video Settings" value={main} />}
      {sharing && <JsonTree name="Sharing Video Settings" value={sharing} />}
      <button type="button" className={styles.flat} onClick={logTransceivers}>
        Log Transceivers
      </button>
    </>
  )
})
