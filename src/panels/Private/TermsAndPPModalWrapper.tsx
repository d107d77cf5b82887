import { observer } from 'mobx-react-lite'
import { useRoot, useSession } from 'src/components/contexts'
import { HtmlText } from 'src/components/UI/HtmlText/HtmlText'
import { type Step, StepsModal } from 'src/components/UI/StepsModal/StepsModal'
import { useTranslation } from 'src/components/UI/use-translation'
import type { LegalDocument } from 'src/stores/settings/settings-files'

const TERMS = 'Terms'

/** Asks for the consent to new terms and a new privacy policy. Who declines is signed out. */
export const TermsAndPPModalWrapper = observer(function TermsAndPPModalWrapper() {
  const t = useTranslation()
  const { sessionsStore, settingsStore, openExternalUrlInBrowser } = useRoot()
  const session = useSession()
  const { cShouldAcceptNewTerms, cShouldAcceptNewPrivacyPolicy, updateTermsAgreement } = session.userSettingsStore

  const makeStep = (key: string, name: string, document: LegalDocument | null): Step => ({
    key,
    title: name,
    content: (
      <HtmlText onOpenUrl={openExternalUrlInBrowser}>
        {t('modal.must_accept', { agreementHref: document?.url ?? '#', agreementName: name })}
      </HtmlText>
    ),
  })
  const steps: Step[] = []
  if (cShouldAcceptNewTerms) steps.push(makeStep(TERMS, t('buttons.terms'), settingsStore.cTermsAndConditionsDocument))
  if (cShouldAcceptNewPrivacyPolicy) {
    steps.push(makeStep('PrivacyPolicy', t('buttons.privacy_policy'), settingsStore.cPrivacyPolicyDocument))
  }
  return (
    <StepsModal
      steps={steps}
      // An accepted document leaves the list, so the next one moves up.
      onConfirm={(_, index) => void updateTermsAgreement(steps[index].key === TERMS)}
      onCancel={() => void sessionsStore.removeSession(session.userId)}
    />
  )
})
