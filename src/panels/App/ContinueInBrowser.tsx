import { observer } from 'mobx-react-lite'
import { Button } from 'src/components/UI/Button/Button'
import { PlaceholderLogo } from 'src/components/UI/Logo/Logo'
import { useTranslation } from 'src/components/UI/use-translation'
import styles from './App.module.css'

/** An installed app may have taken the invitation; who has none goes on here. */
export const ContinueInBrowser = observer(function ContinueInBrowser({ onClick }: { onClick: () => void }) {
  const t = useTranslation()
  return (
    <main className={styles.invited}>
      <PlaceholderLogo />
      <Button onClick={onClick}>{t('buttons.continue_in_browser')}</Button>
    </main>
  )
})
