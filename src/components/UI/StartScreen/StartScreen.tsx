/*
 * Shows the placeholder logo above a title and a line of text, both translated; it takes no props
 * and keeps no state.
 */
import { PlaceholderLogo } from '../Logo/Logo'
import { useTranslation } from '../use-translation'
import styles from './StartScreen.module.css'

/** What fills the window's free space. */
export function StartScreen() {
  const t = useTranslation()
  return (
    <div className={styles.screen}>
      <PlaceholderLogo />
      <p className={styles.title}>{t('content.descriptions.thank_you_for_visiting_quorl')}</p>
      <p>{t('content.descriptions.we_are_working_on_a_new_quorl_version')}</p>
    </div>
  )
}
