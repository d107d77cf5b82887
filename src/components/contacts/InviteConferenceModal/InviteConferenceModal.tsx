/*
 * Offers a video and an audio conference and starts making a link for the kind that is pressed.
 * Each button is drawn and wired from one entry of a table, which also names the method of the URL
 * store to call. Cancelling, Escape and a press share the same closing call of the invite store; a
 * press then goes on to create the link.
 */
import { observer } from 'mobx-react-lite'
import { useRef } from 'react'
import { attempt } from '../../attempt'
import { useSession } from '../../contexts'
import { Button, ButtonTheme } from '../../UI/Button/Button'
import { useEscape } from '../../UI/ConfirmControls/use-escape'
import { ConfirmModal } from '../../UI/ConfirmModal/ConfirmModal'
import { Icon } from '../../UI/Icon/Icon'
import { useTranslation } from '../../UI/use-translation'
import styles from './InviteConferenceModal.module.css'

/**
 * The const assertion keeps `create` a literal method name, so that looking it up in the URL store
 * stays type-checked.
 */
const KINDS = [
  { icon: 'videoCall', text: 'buttons.schedule_video_conference', create: 'createVideoConferenceLink' },
  { icon: 'audioCall', text: 'buttons.schedule_audio_conference', create: 'createAudioConferenceLink' },
] as const

/** Which kind of conference to send a link for. */
export const InviteConferenceModal = observer(function InviteConferenceModal() {
  const t = useTranslation()
  const { isGuest, inviteStore, urlGeneratorStore } = useSession()
  const kinds = useRef<HTMLDivElement>(null)
  useEscape(kinds, inviteStore.closeInviteConference)
  // Closes first, so the dialog doesn't wait for the link.
  const schedule = (createLink: () => Promise<void>) => {
    inviteStore.closeInviteConference()
    attempt(createLink)()
  }
  return (
    <ConfirmModal
      title={t('content.labels.conferences')}
      hideCancelButton
      hideSubmitButton
      onCancel={inviteStore.closeInviteConference}
    >
      <div ref={kinds} className={styles.kinds}>
        {KINDS.map(({ icon, text, create }) => (
          <Button
            key={text}
            theme={ButtonTheme.Secondary}
            disabled={isGuest}
            onClick={() => schedule(urlGeneratorStore[create])}
          >
            <Icon name={icon} size={20} />
            {t(text)}
          </Button>
        ))}
      </div>
    </ConfirmModal>
  )
})
