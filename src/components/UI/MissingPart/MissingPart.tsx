import { ErrorMessage } from '../ErrorMessage/ErrorMessage'
import { LinkButton } from '../LinkButton/LinkButton'
import { useTranslation } from '../use-translation'
import styles from './MissingPart.module.css'

/** Stands in for a part of the program that could not be fetched. */
export function MissingPart({ onRetry }: { onRetry: () => void }) {
  const t = useTranslation()
  return (
    <div className={styles.missing}>
      <ErrorMessage message="flash.errors.no_connection" />
      <LinkButton onClick={onRetry}>{t('buttons.try_again')}</LinkButton>
    </div>
  )
}
