/*
 * Links to the terms and the privacy policy, joined by a translated "and"; the parent supplies
 * both addresses, and each text is looked up through useTranslation.
 */
import { observer } from 'mobx-react-lite'
import { ExternalLink } from '../UI/ExternalLink/ExternalLink'
import { useTranslation } from '../UI/use-translation'
import styles from './auth.module.css'

type Props = { termsLink: string; privacyPolicyLink: string }

export const Footer = observer(function Footer({ termsLink, privacyPolicyLink }: Props) {
  const t = useTranslation()
  return (
    <div className={styles.footer}>
      <ExternalLink url={termsLink}>{t('buttons.terms')}</ExternalLink>
      <span>{t('content.and')}</span>
      <ExternalLink url={privacyPolicyLink}>{t('buttons.privacy_policy')}</ExternalLink>
    </div>
  )
})
