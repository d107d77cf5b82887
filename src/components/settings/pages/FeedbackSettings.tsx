/*
 * Offers the tutorials, three kinds of report and links to the terms and the privacy policy. The
 * buttons need an active session that isn't a guest's, while the links work from the general
 * settings alone. The reports are a list of label, receiver and function, from which the buttons
 * are drawn.
 */
import { observer } from 'mobx-react-lite'
import { attempt } from '../../attempt'
import { useRoot } from '../../contexts'
import { Button, ButtonTheme } from '../../UI/Button/Button'
import { ExternalLink } from '../../UI/ExternalLink/ExternalLink'
import text from '../../UI/theme/text.module.css'
import { useTranslation } from '../../UI/use-translation'
import styles from './pages.module.css'
import { Title } from './Title'

export const FeedbackSettings = observer(function FeedbackSettings() {
  const t = useTranslation()
  const { sessionsStore, settingsStore } = useRoot()
  // Either document may be undefined, which is why the links read their address with `?.`.
  const { cTermsAndConditionsDocument: terms, cPrivacyPolicyDocument: policy, oGeneralSettings } = settingsStore
  const session = sessionsStore.cActiveSession
  // A guest counts like no session at all: the note appears and all four buttons are disabled. A
  // report button is also disabled while the settings name no receiver for it. `openTutorials`
  // belongs to the session, so its handler is only made when there is a member; the report
  // functions belong to `sessionsStore` and exist either way.
  const member = session && !session.isGuest ? session : null
  // Messages to the accounts that the settings name.
  const reports = [
    ['buttons.report_improvement', oGeneralSettings.reportImprovementQuorlId, sessionsStore.reportImprovement],
    ['buttons.report_problem', oGeneralSettings.reportProblemQuorlId, sessionsStore.reportProblem],
    ['buttons.misuse_account', oGeneralSettings.reportAbuseQuorlId, sessionsStore.reportAbuse],
  ] as const
  return (
    <>
      <Title first>{t('headers.content.report')}</Title>
      {!member && <p className={text.note}>{t('content.descriptions.feedback_needs_account')}</p>}
      <div className={styles.buttons}>
        <Button disabled={!member} onClick={member ? attempt(member.openTutorials) : undefined}>
          {t('buttons.first_steps')}
        </Button>
        {reports.map(([label, receiver, report]) => (
          <Button key={label} theme={ButtonTheme.Secondary} disabled={!member || !receiver} onClick={attempt(report)}>
            {t(label)}
          </Button>
        ))}
      </div>
      <Title>{t('headers.content.other_information')}</Title>
      <ul className={styles.links}>
        <li>
          <ExternalLink url={terms?.url ?? ''}>{t('buttons.terms')}</ExternalLink>
        </li>
        <li>
          <ExternalLink url={policy?.url ?? ''}>{t('buttons.privacy_policy')}</ExternalLink>
        </li>
      </ul>
    </>
  )
})
