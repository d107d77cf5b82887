/*
 * Draws the panel of a running call: a head row with clock, overload warning, buttons and the end
 * button, and under it the tiles and the questions. The call comes from the context around the
 * panel, while the fullscreen state comes from the session that the window shows, and the two may
 * differ. The button hook runs inside the panel's own render, so the panel's observer also tracks
 * the stores that the hook reads.
 */
import { observer } from 'mobx-react-lite'
import { useEffect, useState } from 'react'
import { useCall, useRoot } from 'src/components/contexts'
import { Button } from 'src/components/UI/Button/Button'
import { type FlexButton, FlexButtons } from 'src/components/UI/FlexButtons/FlexButtons'
import { Icon } from 'src/components/UI/Icon/Icon'
import { Indicator } from 'src/components/UI/Indicator/Indicator'
import { SubHeader } from 'src/components/UI/SubHeader/SubHeader'
import { Timer } from 'src/components/UI/Timer/Timer'
import { useTranslation } from 'src/components/UI/use-translation'
import { StreamType } from 'src/core/records/call-enums'
import { PanelId } from 'src/core/base/panel-id'
import { StopWatch } from 'src/core/time/stop-watch'
import { supportsScreenCapture } from 'src/storage/media/streams'
import styles from './ActiveCallUiPanel.module.css'
import { CallQuestions } from './CallQuestions'
import { CallTiles } from './CallTiles'

// oxlint-disable-next-line mobx/missing-observer -- reads no store
function Clock({ since }: { since: number }) {
  // The initialiser runs once, so one stop watch lasts as long as the component; made in the body,
  // it would be a new one at each render and would start again each time.
  const [watch] = useState(() => new StopWatch())
  // Another start time first runs the cleanup, which stops the watch, and then starts it from the
  // new value. React calls the returned function without its object, so stop must not depend on
  // how it is called.
  useEffect(() => {
    watch.start(since)
    return watch.stop
  }, [watch, since])
  return <Timer watch={watch} className={styles.clock} />
}

/** What can be done with the call, from the most wanted to what goes into the menu first. */
function useCallButtons(): FlexButton[] {
  const t = useTranslation()
  const call = useCall()
  const root = useRoot()
  // The panels are those of the window, whoever's call it is.
  const panels = root.sessionsStore.cActiveSession?.panelsStore
  // This also keeps the button in the list where screen capture isn't supported, as a running
  // share must still be stoppable.
  const isSharing = call.localStreams[StreamType.Sharing].cIsActive
  const isFullscreen = panels?.oFullscreenPanel === PanelId.ActiveCall
  // With the desktop API a click only brings up the choice of sources, and the sharing starts once
  // CallQuestions gets the answer. Without it the call starts sharing at once.
  const startSharing = () => void (root.desktopApi ? call.showSharingSources() : call.startScreensharing())
  const proposals = call.oProposeList.length
  // A button that doesn't apply leaves false or undefined in its place, so the order here stays
  // the order on screen. Without screen capture, a running share and a second slot, three of the
  // five entries are left.
  const buttons: (FlexButton | false | undefined)[] = [
    (supportsScreenCapture || isSharing) && {
      icon: 'shareScreen',
      text: t(isSharing ? 'buttons.call_stop_sharing' : 'buttons.call_share_screen'),
      active: isSharing,
      onClick: isSharing ? call.stopScreensharing : startSharing,
    },
    {
      icon: 'addMember',
      text: t('buttons.call_add_participant'),
      indicator: proposals > 0 && <Indicator communication>{proposals}</Indicator>,
      onClick: call.openCallSearch,
    },
    { icon: 'onHoldCall', text: t('buttons.call_hold'), onClick: call.holdCall },
    {
      icon: 'frame',
      text: t('buttons.call_fullview'),
      active: Boolean(call.cActiveStream),
      onClick: call.toggleSelectedStream,
    },
    panels &&
      panels.cAvailableSlots > 1 && {
        icon: 'fullScreen',
        text: t('content.labels.fullscreen_mode'),
        active: isFullscreen,
        // Needs the arrow, as the method has to be told which panel it is about.
        onClick: () => panels.toggleFullscreenPanel(PanelId.ActiveCall),
      },
  ]
  // The filter takes out the empty places, and the cast tells the type checker so.
  return buttons.filter(button => Boolean(button)) as FlexButton[]
}

/** Everybody in the call, and what can be done with it. */
export const ActiveCallUiPanel = observer(function ActiveCallUiPanel() {
  const t = useTranslation()
  // The time is compared with null further down, so a start time of 0 would still show the clock.
  const { oLocalAcceptTime, cpuMonitor, closeCall } = useCall()
  const buttons = useCallButtons()
  return (
    <>
      <SubHeader className={styles.head}>
        {oLocalAcceptTime !== null && <Clock since={oLocalAcceptTime} />}
        {cpuMonitor.oNoOverload === 0 && (
          <span className={styles.load} title={t('content.descriptions.overload_title')}>
            <Icon name="cpu" size={20} />
            <span>{t('content.descriptions.overload_title')}</span>
          </span>
        )}
        <FlexButtons items={buttons} />
        <Button
          icon="close"
          iconSize={20}
          tooltipText={t('buttons.call_end_call')}
          className={styles.ends}
          onClick={() => closeCall()}
        />
      </SubHeader>
      <CallTiles />
      <CallQuestions />
    </>
  )
})
