/*
 * Shows live diagnostics of the active call: a table of traffic, a table of link states, and a
 * connection log for one picked participant. The participants come from the calls store and are
 * handed down to both tables, which read the observables of each connection while rendering and so
 * follow its changes. The only local state is the id of the picked participant. Without an active
 * call nothing is drawn.
 */
import { observer } from 'mobx-react-lite'
import { useState } from 'react'
import { ParticipantStatus } from 'src/core/records/call-enums'
import { ConnectionType } from 'src/core/records/record-enums'
import type { CallParticipantStore } from 'src/stores/calls/call-participant-store'
import type { TrafficEntry } from 'src/stores/calls/traffic'
import { getContactFullName } from 'src/stores/contacts/contact-names'
import { useRoot } from '../../contexts'
import { classNames } from '../../UI/class-names'
import { Select } from '../../UI/Select/Select'
import viewer from '../StateViewer.module.css'
import styles from './ActiveCallStateModule.module.css'
import { CallConnectionLog } from './CallConnectionLog'

/** Stream, medium and direction of each column. */
const TRAFFIC_CODES = ['MAO', 'MVO', 'SAO', 'SVO', 'MAI', 'MVI', 'SAI', 'SVI']
/**
 * The keys are the values of `problem` that `Traffic` looks up, and their order is that of the
 * legend. A new limit needs an entry in `LIMIT_STYLES` too.
 */
const LIMITS = { bandwidth: 'Bandwidth Limit', cpu: 'CPU Limit', other: 'Other Limit' } as const
/**
 * Bandwidth has no class of its own and shows the plain look of `styles.limit`, which the other
 * two add to.
 */
const LIMIT_STYLES = { bandwidth: undefined, cpu: styles.cpu, other: styles.other }

/**
 * Falls back to the user id while there is no contact data.
 */
const getName = ({ oParticipantData: contact, userId }: CallParticipantStore, isShort: boolean) =>
  contact ? getContactFullName(contact, isShort) : userId

type Participants = { participants: readonly CallParticipantStore[] }

/** The call in front, as its links see it. */
export const ActiveCallStateModule = observer(function ActiveCallStateModule() {
  const participants = useRoot().sessionsCallsStore?.cActiveCall?.oParticipants
  // Stands above the early return, as hooks must run at every render, and so has to bear a missing
  // call: the id is then ''.
  const [pickedId, setPickedId] = useState(participants?.[0]?.userId ?? '')
  if (!participants) return null
  // Looked up by id at each render, so the log goes when its participant leaves the list. Its
  // `key` makes a new log for each pick, and no state passes from one participant to the next.
  const picked = participants.find(({ userId }) => userId === pickedId)
  return (
    <div className={viewer.pad}>
      <TrafficTable participants={participants} />
      <LinksTable participants={participants} />
      <Select
        name="participant"
        label="Participant"
        className={viewer.picker}
        options={participants.map(participant => ({ label: getName(participant, false), value: participant.userId }))}
        value={pickedId}
        onChange={setPickedId}
      />
      {picked && <CallConnectionLog key={pickedId} participant={picked} />}
    </div>
  )
})

/**
 * The headings rest on the order of `TRAFFIC_CODES`: outgoing before incoming, main before
 * sharing, audio before video. Every second code (MAO, SAO, MAI, SAI) heads a pair of columns in
 * the middle row. `i % 4` is 0 at columns 0 and 4, where a direction begins and gets the `first`
 * style; in the middle row, with half the cells, `i % 2` does the same.
 */
const TrafficTable = observer(function TrafficTable({ participants }: Participants) {
  return (
    <table className={viewer.table}>
      <thead>
        <tr>
          <th rowSpan={3}>
            Statuses:
            <div className={styles.statuses}>
              {(Object.keys(LIMITS) as (keyof typeof LIMITS)[]).map(limit => (
                <span key={limit} className={classNames(styles.limit, LIMIT_STYLES[limit])}>
                  {LIMITS[limit]}
                </span>
              ))}
            </div>
          </th>
          {['Out', 'In'].map(direction => (
            <th key={direction} colSpan={4} className={styles.first}>
              {direction}
            </th>
          ))}
        </tr>
        <tr>
          {TRAFFIC_CODES.filter((_, i) => !(i % 2)).map((code, i) => (
            <th key={code} colSpan={2} className={i % 2 ? undefined : styles.first}>
              {code.startsWith('M') ? 'Main' : 'Sharing'}
            </th>
          ))}
        </tr>
        <tr>
          {TRAFFIC_CODES.map((code, i) => (
            <th key={code} className={i % 4 ? undefined : styles.first}>
              {code[1] === 'A' ? 'Audio' : 'Video'}
            </th>
          ))}
        </tr>
      </thead>
      <tbody>
        {participants.map(participant => (
          <tr key={participant.userId}>
            <td>{getName(participant, true)}</td>
            {TRAFFIC_CODES.map((code, i) => (
              <td key={code} className={i % 4 ? undefined : styles.first}>
                <Traffic entry={participant.connection.cTraffic[code]} />
              </td>
            ))}
          </tr>
        ))}
      </tbody>
    </table>
  )
})

// oxlint-disable-next-line mobx/missing-observer -- shows what it is given
function Traffic({ entry }: { entry?: TrafficEntry }) {
  // A code without an entry gives an empty object here, and so a dash, as does a speed of 0. A
  // value of 1.5 is written as 1.50, and a size reads like 1280x720|30.
  const { speed, problem, width, height, fps } = entry ?? {}
  return (
    <span className={problem ? classNames(styles.limit, LIMIT_STYLES[problem]) : undefined}>
      {speed?.value ? `${speed.value.toFixed(2)} ${speed.key}/s` : <span className={styles.nothing}>-</span>}
      {width && <small className={styles.size}>{`${width}x${height}|${fps}`}</small>}
    </span>
  )
}

/**
 * The first column is the name, which `LinksTable` draws itself. The other eight must keep the
 * order of `listLinkFacts`, since fact `i` belongs to column `i + 1`.
 */
const LINK_COLUMNS = ['Name:', 'Status', 'P2P', 'Sig', 'Con', 'IceCon', 'IceGath', 'L. Desc', 'R. Desc']

/**
 * Pairs of cell text and class; a false style leaves the cell plain.
 */
function listLinkFacts({ cStatus, connection }: CallParticipantStore): [text: string | null, style: string | false][] {
  const { cPcState: state, oConnectionType } = connection
  // Only `Turn` counts as relayed; with every other type the P2P column says yes.
  const isRelayed = oConnectionType === ConnectionType.Turn
  // With `good` given, only that very value is marked: 'stable' is, 'have-local-offer' is shown
  // plain. Without it, as for the descriptions, any non-empty value is marked.
  const show = (value: string | null, good?: string) =>
    [value, (good ? value === good : Boolean(value)) && styles.good] as [string | null, string | false]
  // The P2P pair is written out because `show` marks good values, while here it is the 'no' that
  // gets a style.
  return [
    show(cStatus, ParticipantStatus.Speaking),
    [isRelayed ? 'no' : 'yes', isRelayed && styles.relay],
    show(state.signalingState, 'stable'),
    show(state.connectionState, 'connected'),
    show(state.iceConnectionState, 'connected'),
    show(state.iceGatheringState, 'complete'),
    show(state.localDescription),
    show(state.remoteDescription),
  ]
}

/**
 * `listLinkFacts` is a plain function called while this renders, so what it reads is tracked by
 * this observer.
 */
const LinksTable = observer(function LinksTable({ participants }: Participants) {
  return (
    <table className={classNames(viewer.table, styles.links)}>
      <thead>
        <tr>
          {LINK_COLUMNS.map(name => (
            <th key={name}>{name}</th>
          ))}
        </tr>
      </thead>
      <tbody>
        {participants.map(participant => (
          <tr key={participant.userId}>
            <td>{getName(participant, true)}</td>
            {listLinkFacts(participant).map(([text, style], i) => (
              <td key={LINK_COLUMNS[i + 1]} className={style || undefined}>
                {text}
              </td>
            ))}
          </tr>
        ))}
      </tbody>
    </table>
  )
})
