/*
 * Builds one step for each document that still needs consent and shows them in a dialog.
 * Confirming saves the agreement for that step; the store's flags then decide which steps remain
 * at the next drawing. Cancelling removes the session.
 */
import { observer } from 'mobx-react-lite'
import { useState } from 'react'
import { useRoot, useSession } from 'src/components/contexts'
import { HtmlText } from 'src/components/UI/HtmlText/HtmlText'
import { useHtmlCleaner } from 'src/components/UI/HtmlText/use-safe-html'
import { type Step, StepsModal } from 'src/components/UI/StepsModal/StepsModal'
import { useTranslation } from 'src/components/UI/use-translation'
import type { LegalDocument } from 'src/stores/settings/settings-files'

/**
 * Serves as the step's key and tells on confirming which document was accepted.
 */
const TERMS = 'Terms'

/** Asks for the consent to new terms and a new privacy policy, never without its text. Who declines is signed out. */
export const TermsAndPPModalWrapper = observer(function TermsAndPPModalWrapper() {
  const t = useTranslation()
  const { sessionsStore, settingsStore, openExternalUrlInBrowser } = useRoot()
  const session = useSession()
  const { cShouldAcceptNewTerms, cShouldAcceptNewPrivacyPolicy, updateTermsAgreement } = session.userSettingsStore
  // Until the cleaner is there, the steps show its notice and confirming is disabled.
  const { part: cleaner, notice } = useHtmlCleaner()
  const [isSending, setIsSending] = useState(false)

  const makeStep = (key: string, name: string, document: LegalDocument | null): Step => ({
    key,
    title: name,
    content: cleaner ? (
      <HtmlText onOpenUrl={openExternalUrlInBrowser}>
        {t('modal.must_accept', { agreementHref: document?.url ?? '#', agreementName: name })}
      </HtmlText>
    ) : (
      notice
    ),
  })
  // Made anew at each drawing: with both due, terms are at index 0 and the policy at 1; once terms
  // are accepted, the policy is at 0.
  const steps: Step[] = []
  if (cShouldAcceptNewTerms) steps.push(makeStep(TERMS, t('buttons.terms'), settingsStore.cTermsAndConditionsDocument))
  if (cShouldAcceptNewPrivacyPolicy) {
    steps.push(makeStep('PrivacyPolicy', t('buttons.privacy_policy'), settingsStore.cPrivacyPolicyDocument))
  }
  return (
    <StepsModal
      steps={steps}
      disabled={!cleaner || isSending}
      // An accepted document leaves the list, so the next one moves up.
      onConfirm={(_, index) => {
        // Blocks a second confirmation while the first is saved, as the index might by then mean
        // the other document. `finally` frees the button after a failure too.
        setIsSending(true)
        void updateTermsAgreement(steps[index].key === TERMS).finally(() => setIsSending(false))
      }}
      onCancel={() => void sessionsStore.removeSession(session.userId)}
    />
  )
})
