/*
 * Turns the logs of the debug store into lists: API requests, socket messages, SQL statements,
 * debug messages, media streams and object URLs. Each list maps its entries to rows that show the
 * time and, for most kinds, a foldable tree of the data. The lists themselves don't observe the
 * logs, but the row components that are observers can redraw when an observable field of their
 * entry changes.
 */
import { observer } from 'mobx-react-lite'
import { type ReactNode, useEffect, useState } from 'react'
import type {
  ApiRequestEntry,
  DebugMessageEntry,
  MediaStreamEntry,
  SocketMessageEntry,
  SQLStatementEntry,
} from 'src/stores/debug/debug-logs'
import { nestMessages } from 'src/stores/debug/nest-messages'
import { useRoot } from '../contexts'
import { classNames } from '../UI/class-names'
import { JsonTree } from './JsonTree'
import styles from './LogModules.module.css'

/** Each shows its log as it is when it is opened: the logs draw nothing by themselves. */
const useLogs = () => useRoot().debugStore!

/**
 * The class may be false, so that a caller can pass a condition; false or an empty text then
 * leaves the attribute out.
 */
type RowProps = { time: string; className?: string | false; children: ReactNode }

// oxlint-disable-next-line mobx/missing-observer -- shows what it is given
const Row = ({ time, className, children }: RowProps) => (
  <li className={className || undefined}>
    <time>{time}</time>
    <div>{children}</div>
  </li>
)

/**
 * The list reads just the id, and the row reads the rest, so an observable change in one entry
 * redraws this row and not the whole list.
 */
const ApiRequestLog = observer(function ApiRequestLog({ entry }: { entry: ApiRequestEntry }) {
  const { time, config, success, code, data, errors } = entry
  return (
    <li className={classNames(styles.wide, !success && styles.failed)}>
      <JsonTree name={`${time} - ${config?.url}`} value={{ request: config, response: { code, data, errors } }} />
    </li>
  )
})

// oxlint-disable-next-line mobx/missing-observer -- the log is no state
export const ApiRequestsModule = () => (
  <ul className={styles.log}>
    {useLogs().apiRequests.map(entry => (
      <ApiRequestLog key={entry.id} entry={entry} />
    ))}
  </ul>
)

const SocketMessageLog = observer(function SocketMessageLog({ entry }: { entry: SocketMessageEntry }) {
  const { time, isOut, name, value } = entry
  // A message without a value hands an empty object to the tree, not null or undefined.
  return (
    <Row time={time} className={isOut ? styles.sent : styles.received}>
      <JsonTree name={name} value={value ?? {}} />
    </Row>
  )
})

// oxlint-disable-next-line mobx/missing-observer -- the log is no state
export const SocketMessagesModule = () => (
  <ul className={styles.log}>
    {useLogs().socketMessages.map(entry => (
      <SocketMessageLog key={entry.id} entry={entry} />
    ))}
  </ul>
)

/**
 * Queries borrow the style of received messages, and other statements that of sent ones.
 */
const SQLStatementLog = observer(function SQLStatementLog({ entry }: { entry: SQLStatementEntry }) {
  const { id, time, isQuery, name, data } = entry
  return (
    <Row time={time} className={isQuery ? styles.received : styles.sent}>
      <JsonTree name={`(${id}) ${name}`} value={data} />
    </Row>
  )
})

// oxlint-disable-next-line mobx/missing-observer -- the log is no state
export const SqlStatementsModule = () => (
  <ul className={styles.log}>
    {useLogs().SQLStatements.map(entry => (
      <SQLStatementLog key={entry.id} entry={entry} />
    ))}
  </ul>
)

const DebugMessageLog = observer(function DebugMessageLog({
  entry,
  depth,
}: {
  entry: DebugMessageEntry
  depth: number
}) {
  const { time, ctx, method, data } = entry
  // Nested calls are indented by 18 pixels a level on top of the usual edge: depth 0 adds nothing,
  // depth 2 adds 36.
  return (
    <li className={styles.wide} style={{ paddingInlineStart: `calc(var(--edge) + ${depth * 18}px)` }}>
      <JsonTree name={`${time} ${ctx}.${method}`} value={data} />
    </li>
  )
})

// oxlint-disable-next-line mobx/missing-observer -- the log is no state
export const DebugMessagesModule = () => (
  <ul className={styles.log}>
    {nestMessages(useLogs().debugMessages).map(({ entry, depth }) => (
      <DebugMessageLog key={entry.id} entry={entry} depth={depth} />
    ))}
  </ul>
)

/** Follows its stream: one that ends meanwhile shows it. */
const MediaStreamLog = observer(function MediaStreamLog({ entry }: { entry: MediaStreamEntry }) {
  const { time, constraints, success, stream, error } = entry
  // A missing stream counts as stopped too, but the stopped style also asks for success, so a
  // failed request is marked as failed alone.
  const [isStopped, setStopped] = useState(!stream?.active)
  // Read once at mount, so the row goes on naming the tracks it found then, for example
  // ["audio","video"], even if the stream loses them later.
  const [kinds] = useState(() => stream?.getTracks().map(({ kind }) => kind))
  // Listens for the end of the stream while the row is mounted. The flag goes one way: nothing
  // here sets it back to running. The cleanup takes the listener off, so that a long-lived stream
  // doesn't hold on to a closed row.
  useEffect(() => {
    const stop = () => setStopped(true)
    stream?.addEventListener('inactive', stop)
    return () => stream?.removeEventListener('inactive', stop)
  }, [stream])
  return (
    <Row time={time} className={classNames(!success && styles.failed, success && isStopped && styles.stopped)}>
      <JsonTree name="Constraints" value={constraints} />
      <span className={styles.more}>{success ? JSON.stringify(kinds) : error?.message}</span>
    </Row>
  )
})

// oxlint-disable-next-line mobx/missing-observer -- the log is no state
export const MediaStreamsModule = () => (
  <ul className={styles.log}>
    {useLogs().mediaStreams.map(entry => (
      <MediaStreamLog key={entry.id} entry={entry} />
    ))}
  </ul>
)

// oxlint-disable-next-line mobx/missing-observer -- the log is no state
export const ObjectUrlsModule = () => (
  <ul className={classNames(styles.log, styles.urls)}>
    {[...useLogs().objectUrls].map(([url, { time, desc, size }]) => (
      <li key={url}>
        <time>{time}</time>
        <a href={url} target="_blank" rel="noreferrer">
          {desc || url}
        </a>
        <span>{size} bytes</span>
      </li>
    ))}
  </ul>
)
