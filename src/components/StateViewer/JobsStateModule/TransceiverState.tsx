/*
 * Draws one link to another device as a compact block, with its full state in a tree underneath.
 * The block holds shortened ids, the connection and data channel states, and the counts of
 * candidates on both sides. While something is being sent or received, the block is marked busy
 * and shows the file progress or the request.
 */
import { observer } from 'mobx-react-lite'
import { getObservableState } from 'src/stores/debug/observable-state'
import type { JobSender } from 'src/stores/transfer/job-sender'
import type { JobsManagerStore } from 'src/stores/jobs/jobs-manager-store'
import { getTargetQuality } from 'src/stores/transfer/target-quality'
import type { Connection } from 'src/stores/transfer/connection'
import { MessageSender } from 'src/stores/transfer/message-sender'
import type { Transceiver } from 'src/stores/transfer/transceiver'
import { classNames } from '../../UI/class-names'
import { ProgressBar } from '../../UI/ProgressBar/ProgressBar'
import { JsonTree } from '../JsonTree'
import styles from './JobsStateModule.module.css'
import { shorten } from './shorten'

type Props = { transceiver: Transceiver; manager: JobsManagerStore }

/**
 * Any truthy value counts as present, so whole objects such as a session description can be passed
 * in.
 */
const sign = (is: unknown) => (is ? '+' : '-')

/** The link to one other device, and what passes over it. */
export const TransceiverState = observer(function TransceiverState({ transceiver, manager }: Props) {
  const { id, deviceId, userId, internal, connection, oSender, oReceiver } = transceiver
  // The two states are shown by name; the rest is kept for the description and candidate lines.
  // There, "L: +3" means that the local description is set and three local candidates are known.
  const { connectionState, dataChannelState, ...state } = (connection as Connection).oState
  return (
    <div className={styles.peer}>
      <div
        className={classNames(
          styles.channel,
          connection.cConnected && styles.ready,
          (oSender || oReceiver) && styles.busy,
        )}
      >
        <div>
          <p>D: {shorten(deviceId)}</p>
          <p>U: {shorten(userId)}</p>
          <p>I: {sign(internal)}</p>
          <p>Q: {getTargetQuality(manager.oTargetsQuality, id).quality}</p>
        </div>
        <div>
          <p>C: {shorten(connectionState)}</p>
          <p>D: {shorten(dataChannelState)}</p>
          <p>{`L: ${sign(state.localDescription)}${state.localCandidates.length}`}</p>
          <p>{`R: ${sign(state.remoteDescription)}${state.remoteCandidates.length}`}</p>
        </div>
        {oSender && <Sender sender={oSender} />}
        {oReceiver && <Receiver request={oReceiver.request} />}
      </div>
      <JsonTree name="Details" value={getObservableState(transceiver)} />
    </div>
  )
})

const Sender = observer(function Sender({ sender }: { sender: JobSender }) {
  // File statuses exist on message senders; for any other sender the list is empty, and the job
  // type is shown in place of the files.
  const files = sender instanceof MessageSender ? sender.oFilesStatuses : []
  if (!files.length) return <div>{sender.job.type}</div>
  // A file with 50 of 200 sent gives 25 percent. A total of zero counts as 100, which avoids
  // dividing zero by zero.
  return (
    <div className={styles.sending}>
      {files.map(({ hash, progress, total }, i) => (
        <span key={i} className={progress === total ? styles.done : undefined}>
          {`${shorten(hash)}(${total})`}
          <ProgressBar progress={total ? (progress / total) * 100 : 100} />
        </span>
      ))}
    </div>
  )
})

// oxlint-disable-next-line mobx/missing-observer -- shows what it is given
const Receiver = ({ request }: { request: { messageId: string; filesHashes: readonly string[] } }) => (
  <div>{`${request.messageId} (${request.filesHashes.length})`}</div>
)
