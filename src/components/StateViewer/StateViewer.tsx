/*
 * Shows a floating debugger window while the store says so, and nothing otherwise. StateViewer
 * mounts Frame, Frame picks the view of the active section or the home screen, and Head offers the
 * buttons that fit the same section. Both follow the section in the store, so setting it there
 * changes title, buttons and content together. Place and size belong to Frame and start afresh
 * each time the window is opened, while the section is kept.
 */
import { observer } from 'mobx-react-lite'
import { type PointerEvent, useState } from 'react'
import { Environment } from 'src/core/environment/environment'
import { DEBUG_SECTIONS } from 'src/stores/debug/debug-sections'
import type { DebugStore } from 'src/stores/debug/debug-store'
import { attempt } from '../attempt'
import { useRoot } from '../contexts'
import { classNames } from '../UI/class-names'
import { IconButton } from '../UI/IconButton/IconButton'
import { Portal, PortalTarget } from '../UI/Portal/Portal'
import { DebugHomeScreen } from './DebugHomeScreen'
import { SECTION_VIEWS } from './section-views'
import styles from './StateViewer.module.css'

const START = 16

/** The window for those who help others: logs, states and figures of the running app. Its words are English. */
export const StateViewer = observer(function StateViewer() {
  const { debugStore } = useRoot()
  return debugStore?.oShowDebugger ? (
    <Portal target={PortalTarget.Debug}>
      <Frame store={debugStore} />
    </Portal>
  ) : null
})

type Props = { store: DebugStore }

const Frame = observer(function Frame({ store }: Props) {
  const [place, setPlace] = useState({ left: START, top: START })
  // Measured once when the window opens: half the viewport each way, whatever the browser window
  // does later.
  const [size] = useState(() => ({ width: window.innerWidth / 2, height: window.innerHeight / 2 }))
  const { isMobileOs } = Environment
  const section = store.oActiveDebugSection
  const View = section ? SECTION_VIEWS[section].View : DebugHomeScreen

  // Moves the window by its head. Pressed at 100 with left at 16, x is 84; a move to 150 then
  // gives left 66.
  const drag = (event: PointerEvent<HTMLElement>) => {
    // A press on a button must stay a click, and on mobile systems the window has no place to
    // change.
    if (isMobileOs || (event.target as Element).closest('button')) return
    const head = event.currentTarget
    const [x, y] = [event.clientX - place.left, event.clientY - place.top]
    // Keeps the moves coming to the head even when the pointer runs ahead of it.
    head.setPointerCapture(event.pointerId)
    head.onpointermove = ({ clientX, clientY }) => setPlace({ left: clientX - x, top: clientY - y })
    // Capture ends on release and on cancel alike, so this one handler stops the drag in both
    // cases.
    head.onlostpointercapture = () => {
      head.onpointermove = null
    }
  }
  return (
    <section
      aria-label="Debugger"
      dir="ltr"
      lang="en"
      className={classNames(styles.frame, isMobileOs && styles.mobile)}
      style={isMobileOs ? undefined : { ...size, ...place }}
    >
      <header className={styles.head} onPointerDown={drag}>
        <Head store={store} />
      </header>
      <div className={styles.content}>
        <View key={store.oStateId} />
      </div>
    </section>
  )
})

const Head = observer(function Head({ store }: Props) {
  const { sessionsStore, sessionsCallsStore } = useRoot()
  const section = store.oActiveDebugSection
  // On the home screen both are undefined, so neither button is drawn.
  const { takeSnapshot, clean } = section ? SECTION_VIEWS[section] : {}
  // Without an active session this is undefined, and the two job buttons do nothing.
  const jobs = sessionsStore.cActiveSession?.jobsManagerStore
  const call = sessionsCallsStore?.cActiveCall
  const overload = () => {
    call?.cpuMonitor.setNoOverload(0)
    call?.cpuMonitor.setOverloadModal(1)
  }
  return (
    <>
      {section && (
        <IconButton
          icon="arrowLeft"
          label="Back"
          className={styles.back}
          onClick={() => store.setActiveDebugSection(null)}
        />
      )}
      <h2 className={styles.title}>{section ? DEBUG_SECTIONS[section].title : 'Debugger'}</h2>
      {section && <IconButton icon="refresh" label="Refresh" onClick={store.updateStateId} />}
      {takeSnapshot && <IconButton icon="save" label="Take a snapshot" onClick={attempt(() => takeSnapshot(store))} />}
      {clean && <IconButton icon="trashcan" label="Clean" onClick={() => clean(store)} />}
      <div className={styles.group}>
        {call && <Flat onClick={overload}>Over</Flat>}
        {!section && <Flat onClick={attempt(() => jobs?.recreateAllFailedJobs())}>Recr jobs</Flat>}
        {!section && <Flat onClick={attempt(() => jobs?.failAllJobs())}>Exp jobs</Flat>}
        <IconButton icon="close" label="Close" onClick={store.hideDebugger} />
      </div>
    </>
  )
})

// oxlint-disable-next-line mobx/missing-observer -- reads no store
const Flat = ({ children, onClick }: { children: string; onClick: () => void }) => (
  <button type="button" className={styles.flat} onClick={onClick}>
    {children}
  </button>
)
