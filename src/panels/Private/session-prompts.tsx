import { observer } from 'mobx-react-lite'
import type { ComponentType } from 'react'
import { useSession } from 'src/components/contexts'
import { DeviceActionModal } from 'src/components/devices/DeviceActionModal'
import { RemoveDevicePrompt } from 'src/components/devices/RemoveDevicePrompt'
import { ConfirmModal } from 'src/components/UI/ConfirmModal/ConfirmModal'
import { useTranslation } from 'src/components/UI/use-translation'
import { CODE_STEPS, DeviceAction } from 'src/stores/devices/device-actions'
import type { SessionStore } from 'src/stores/session/session-store'
import { PlatformsIcons } from './PlatformsIcons'
import { TermsModal } from './TermsModal'

const NewsPrompt = observer(function NewsPrompt() {
  const t = useTranslation()
  const { resolveNewsPrompt } = useSession()
  return (
    <ConfirmModal
      title={t('headers.dialogs.news_prompt')}
      description={t('modal.news_prompt_description')}
      onCancel={() => void resolveNewsPrompt(false)}
      onConfirm={() => void resolveNewsPrompt(true)}
    />
  )
})

const IntroPrompt = observer(function IntroPrompt() {
  const t = useTranslation()
  const { cancelIntroPrompt, confirmIntroPrompt } = useSession()
  return (
    <ConfirmModal
      title={t('headers.dialogs.intro_prompt')}
      description={t('modal.intro_prompt_description')}
      onCancel={cancelIntroPrompt}
      onConfirm={() => void confirmIntroPrompt()}
    />
  )
})

const DownloadAppPrompt = observer(function DownloadAppPrompt() {
  const t = useTranslation()
  const { closeAppModal } = useSession()
  return (
    <ConfirmModal title={t('headers.dialogs.download_app')} onConfirm={closeAppModal}>
      <PlatformsIcons />
    </ConfirmModal>
  )
})

const getDeviceStep = ({ devicesStore }: SessionStore) => devicesStore?.oDeviceAction?.type

type SessionPrompt = { isOpen(session: SessionStore): unknown; Prompt: ComponentType }

/**
 * What a session asks its user, the most urgent first: the others wait until it is answered. Only in the first one
 * people may enter something: in any other it would be lost when a more urgent one comes.
 */
export const SESSION_PROMPTS: readonly SessionPrompt[] = [
  {
    isOpen: session => {
      const step = getDeviceStep(session)
      return step && CODE_STEPS[step]
    },
    Prompt: DeviceActionModal,
  },
  {
    isOpen: session => {
      const { cShouldAcceptNewTerms, cShouldAcceptNewPrivacyPolicy } = session.userSettingsStore
      return (cShouldAcceptNewTerms || cShouldAcceptNewPrivacyPolicy) && !session.callManagerStore?.oCalls.size
    },
    Prompt: TermsModal,
  },
  {
    isOpen: session => {
      const step = getDeviceStep(session)
      return step && step !== DeviceAction.Rename // a new name is entered in the list of devices
    },
    Prompt: DeviceActionModal,
  },
  { isOpen: session => session.oShouldRemoveDevice && session.devicesStore, Prompt: RemoveDevicePrompt },
  { isOpen: session => session.oNewsPrompt && !session.oShouldRemoveDevice, Prompt: NewsPrompt },
  { isOpen: session => session.oIntroPrompt && !session.oShouldRemoveDevice, Prompt: IntroPrompt },
  {
    isOpen: session => session.oAppModal && !session._root.oUrlParserManagerStore.oUrlComParserStore,
    Prompt: DownloadAppPrompt,
  },
]
