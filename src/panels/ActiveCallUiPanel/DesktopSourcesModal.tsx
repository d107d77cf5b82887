/*
 * Lets the user pick a screen or a window to share and hands its id to the caller. While it is
 * open, it loads both lists again and again, each round starting a fixed time after the last one
 * has ended. Both kinds keep a choice of their own, and the open tab decides which one counts. If
 * a load fails, an error is shown and the dialog closes.
 */
import { useEffect, useEffectEvent, useState } from 'react'
import { classNames } from 'src/components/UI/class-names'
import { ConfirmModal } from 'src/components/UI/ConfirmModal/ConfirmModal'
import { Icon } from 'src/components/UI/Icon/Icon'
import { Switcher } from 'src/components/UI/Switcher/Switcher'
import { type Tab, Tabs } from 'src/components/UI/Tabs/Tabs'
import { useTranslation } from 'src/components/UI/use-translation'
import { BaseStore } from 'src/core/base/base-store'
import type { DesktopApi } from 'src/core/desktop/desktop-api'
import styles from './CallQuestions.module.css'

/**
 * Counted from the end of a load, so a slow one never overlaps with the next.
 */
const REFRESH_MS = 10_000

type Kind = 'screen' | 'window'
/**
 * Taken from the desktop API's own return type, so a change there shows up here when types are
 * checked.
 */
type Source = Awaited<ReturnType<DesktopApi['getSharingSources']>>[number]
/**
 * One id for each kind, so going to the other tab and back loses nothing. A kind without an id has
 * nothing chosen.
 */
type Chosen = Partial<Record<Kind, string>>

const TABS: readonly Tab<Kind>[] = [
  { id: 'screen', icon: 'shareScreen', text: 'content.descriptions.share_screens' },
  { id: 'window', icon: 'frame', text: 'content.descriptions.share_windows' },
]

type Props = {
  shareAudio: boolean
  getDesktopSource: (kind: Kind) => Promise<Source[]>
  onShareAudio: (value: boolean) => void
  onConfirm: (sourceId: string) => void
  onClose: () => void
}

/** What of this computer's screens and windows the others are to see. */
// oxlint-disable-next-line mobx/missing-observer -- reads no store
export function DesktopSourcesModal({ shareAudio, getDesktopSource, onShareAudio, onConfirm, onClose }: Props) {
  const t = useTranslation()
  const [kind, setKind] = useState<Kind>('screen')
  // Both lists start empty, and the tabs are there before the first load is done.
  const [sources, setSources] = useState<Readonly<Record<Kind, Source[]>>>({ screen: [], window: [] })
  const [chosen, setChosen] = useState<Chosen>({})

  // An effect event calls the latest onClose without making it a dependency. The parent passes a
  // new function at each render, and as a dependency it would start the loading over each time.
  const fail = useEffectEvent(() => {
    BaseStore.emitError({ message: 'flash.errors.screen_sharing_denied' })
    onClose()
  })
  useEffect(() => {
    let timer: ReturnType<typeof setTimeout>
    // Clearing the timer can't stop a load that is already under way; this flag makes its result
    // count for nothing.
    let isOver = false
    const refresh = async () => {
      try {
        // One after the other, and stored together below, so both tabs show the same round. If the
        // first fails, the second isn't asked for.
        const screen = await getDesktopSource('screen')
        const window = await getDesktopSource('window')
        // Has to come before the timer is set, or a closed dialog would go on loading.
        if (isOver) return
        setSources({ screen, window })
        // What somebody has chosen stays, also while the list changes around it.
        setChosen(now => ({ screen: now.screen ?? screen[0]?.id, window: now.window ?? window[0]?.id }))
        // Reached only after a successful load, so a failure ends the rounds.
        timer = setTimeout(() => void refresh(), REFRESH_MS)
      } catch {
        // A refusal that comes after closing is dropped, as the user has already left.
        if (!isOver) fail()
      }
    }
    void refresh()
    return () => {
      isOver = true
      clearTimeout(timer)
    }
  }, [getDesktopSource])

  const confirm = () => {
    // Only the open tab counts: with screen A and window B chosen and the windows in view, B is
    // shared. With an empty list there is no id, and confirming just closes the dialog.
    const id = chosen[kind]
    if (id) onConfirm(id)
    else onClose()
  }
  return (
    <ConfirmModal
      fullHeight
      noSidePaddings
      title={t('headers.content.select_sharing_source')}
      contentClassName={styles.sharing}
      onCancel={onClose}
      onConfirm={confirm}
    >
      <Tabs tabs={TABS} active={kind} onClick={setKind} />
      <div className={styles.sources}>
        {sources[kind].map(({ id, name, image, enabled }) => (
          <button
            key={id}
            type="button"
            disabled={!enabled}
            aria-pressed={id === chosen[kind]}
            className={classNames(styles.source, id === chosen[kind] && styles.chosen)}
            onClick={() => setChosen({ ...chosen, [kind]: id })}
          >
            <span className={styles.shot}>{enabled ? <img src={image} alt="" /> : <Icon name="blocked" />}</span>
            <span className={styles.caption}>{name}</span>
          </button>
        ))}
      </div>
      <Switcher
        name="shareAudio"
        label={t('content.labels.share_audio')}
        value={shareAudio}
        onChange={onShareAudio}
        className={styles.sound}
      />
    </ConfirmModal>
  )
}
