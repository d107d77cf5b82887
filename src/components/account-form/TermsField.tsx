/*
 * Renders the consent checkboxes at the end of registration. Everybody gets the one for terms and
 * privacy policy, whose links come from the settings store; a company also gets one for its
 * agreements, whose links are built from the tables here and the interface language. Each checkbox
 * is a controlled field with a rule of its own and shows its own error.
 */
import { observer } from 'mobx-react-lite'
import { useController } from 'react-hook-form'
import { AccountType } from 'src/core/accounts/account-types'
import { SITES } from 'src/core/environment/build-config'
import { Language } from 'src/core/language/languages'
import { useRoot } from '../contexts'
import { FORM_RULES } from '../forms/form-rules'
import { Checkbox } from '../UI/Checkbox/Checkbox'
import { ExternalLink } from '../UI/ExternalLink/ExternalLink'
import { useTranslation } from '../UI/use-translation'
import styles from './AccountForm.module.css'
import { useAccountForm } from './account-form'

type Links = Partial<Record<Language, string>>

/**
 * Every table needs an English entry, because `findDocument` falls back on it for languages that
 * are not listed.
 */
const DPA_DOCUMENT_LINKS: Links = {
  [Language.En]: '/en/files/AVV-QUORL-ENG.pdf',
  [Language.De]: '/de/files/AVV-QUORL-DEU.pdf',
}
const BAA_DOCUMENT_LINKS: Links = { [Language.En]: '/en/files/BAA-QUORL-ENG.pdf' }

/**
 * With German, the first table gives its German path, while the second has none and gives
 * `/en/files/BAA-QUORL-ENG.pdf`. The path starts with a slash, so it replaces any path in the base
 * address and keeps only its origin.
 */
const findDocument = (links: Links, language: Language) =>
  new URL(links[language] ?? links[Language.En]!, SITES.agreements).href

/** What has to be agreed to before there is an account. */
export const TermsField = observer(function TermsField() {
  const t = useTranslation()
  const { store, form } = useAccountForm()
  // Either document may still be absent; its link then gets an empty address, and the checkbox is
  // shown all the same.
  const { cTermsAndConditionsDocument, cPrivacyPolicyDocument } = useRoot().settingsStore
  const { field, fieldState } = useController({
    control: form.control,
    name: 'termsAccepted',
    rules: FORM_RULES.terms,
  })
  return (
    <>
      {store.accountType === AccountType.Company && <OrganizationConfirmation />}
      <div className={styles.terms}>
        <Checkbox
          {...field}
          error={fieldState.error?.message}
          label={
            <>
              {t('content.i_agree_to_the')}{' '}
              <ExternalLink url={cTermsAndConditionsDocument?.url ?? ''}>{t('buttons.terms_agreement')}</ExternalLink>{' '}
              {t('content.and')}{' '}
              <ExternalLink url={cPrivacyPolicyDocument?.url ?? ''}>
                {t('buttons.privacy_policy_agreement')}
              </ExternalLink>
            </>
          }
        />
      </div>
    </>
  )
})

/**
 * A component of its own so that its `useController` runs only for companies. Hooks can't be
 * called conditionally, and called in `TermsField` it would register the required confirmation for
 * every account type.
 */
const OrganizationConfirmation = observer(function OrganizationConfirmation() {
  const t = useTranslation()
  const language = useRoot().settingsStore.cInterfaceLanguage
  const { field, fieldState } = useController({
    control: useAccountForm().form.control,
    name: 'organizationConfirmation',
    rules: FORM_RULES.organizationConfirmation,
  })
  return (
    <div className={styles.terms}>
      <Checkbox
        {...field}
        error={fieldState.error?.message}
        label={
          <>
            {t('content.labels.organization_confirmation')}{' '}
            <ExternalLink url={findDocument(DPA_DOCUMENT_LINKS, language)}>{t('content.labels.dpa')}</ExternalLink>{' '}
            {t('content.labels.organization_confirmation_and')}{' '}
            <ExternalLink url={findDocument(BAA_DOCUMENT_LINKS, language)}>{t('content.labels.baa')}</ExternalLink>{' '}
            {t('content.labels.organization_confirmation_suffix')}
          </>
        }
      />
    </div>
  )
})
