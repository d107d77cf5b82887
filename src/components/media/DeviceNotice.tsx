import type { TextKey } from 'src/core/language/i18n'
import { DEVICE_ADVICE, type DeviceProblem } from 'src/storage/media/open-stream'
import { LinkButton } from '../UI/LinkButton/LinkButton'
import { useTranslation } from '../UI/use-translation'
import styles from './DeviceNotice.module.css'

type Props = { title: TextKey; problem: DeviceProblem; onRetry: () => void }

/** Why a camera or microphone can't be used, and what to do about it. */
// oxlint-disable-next-line mobx/missing-observer -- reads no store
export function DeviceNotice({ title, problem, onRetry }: Props) {
  const t = useTranslation()
  return (
    <div role="alert" className={styles.notice}>
      <b>{t(title)}</b>
      <p>{t(DEVICE_ADVICE[problem])}</p>
      <LinkButton onClick={onRetry}>{t('buttons.try_again')}</LinkButton>
    </div>
  )
}
