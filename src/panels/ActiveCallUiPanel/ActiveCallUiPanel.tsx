import { observer } from 'mobx-react-lite'
import { useEffect, useState } from 'react'
import { useCall, useRoot } from 'src/components/contexts'
import { Button } from 'src/components/UI/Button/Button'
import { SubHeader } from 'src/components/UI/SubHeader/SubHeader'
import { Timer } from 'src/components/UI/Timer/Timer'
import { useTranslation } from 'src/components/UI/use-translation'
import { StreamType } from 'src/core/call-enums'
import { PanelId } from 'src/core/panel-id'
import { StopWatch } from 'src/core/time/stop-watch'
import styles from './ActiveCallUiPanel.module.css'
import { CallTile } from './CallTile'

// oxlint-disable-next-line mobx/missing-observer -- reads no store
function Clock({ since }: { since: number }) {
  const [watch] = useState(() => new StopWatch())
  useEffect(() => {
    watch.start(since)
    return watch.stop
  }, [watch, since])
  return <Timer watch={watch} className={styles.clock} />
}

/** Everybody in the call, and what can be done with it. */
export const ActiveCallUiPanel = observer(function ActiveCallUiPanel() {
  const t = useTranslation()
  const call = useCall()
  const panels = useRoot().sessionsStore.cActiveSession?.panelsStore
  const { oLocalAcceptTime, localStreams, cAllGridSources, toggleMainLocalTrack } = call
  const { oAudio, oVideo } = localStreams[StreamType.Main]
  // What is still opening counts as on: the next press is to turn it off.
  const [hasAudio, hasVideo] = [Boolean(oAudio) || call.processingAudio, Boolean(oVideo) || call.processingVideo]
  const isFullscreen = panels?.oFullscreenPanel === PanelId.ActiveCall
  return (
    <>
      <SubHeader className={styles.head}>
        {oLocalAcceptTime !== null && <Clock since={oLocalAcceptTime} />}
        <div className={styles.buttons}>
          <Button
            icon={hasAudio ? 'micro' : 'microOff'}
            pressed={hasAudio}
            tooltipText={t(hasAudio ? 'content.labels.disable_audio_track' : 'content.labels.enable_audio_track')}
            onClick={() => void toggleMainLocalTrack('audio')}
          />
          <Button
            icon={hasVideo ? 'videoCamera' : 'videoCameraOff'}
            pressed={hasVideo}
            tooltipText={t(hasVideo ? 'content.labels.disable_video_track' : 'content.labels.enable_video_track')}
            onClick={() => void toggleMainLocalTrack('video')}
          />
          <Button icon="onHoldCall" tooltipText={t('buttons.call_hold')} onClick={call.holdCall} />
          {panels && panels.cAvailableSlots > 1 && (
            <Button
              icon="fullScreen"
              tooltipText={t('content.labels.fullscreen_mode')}
              active={isFullscreen}
              pressed={isFullscreen}
              onClick={() => panels.toggleFullscreenPanel(PanelId.ActiveCall)}
            />
          )}
        </div>
        <Button
          icon="close"
          iconSize={20}
          tooltipText={t('buttons.call_end_call')}
          className={styles.ends}
          onClick={() => call.closeCall()}
        />
      </SubHeader>
      <div className={styles.stage}>
        {cAllGridSources.map(source => (
          <CallTile key={source.id} source={source} />
        ))}
      </div>
    </>
  )
})
