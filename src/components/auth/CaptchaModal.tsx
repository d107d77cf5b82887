/*
 * Shows the captcha in a modal for as long as the validator's store holds one, and nothing
 * otherwise. Picture, progress and the wrong-answer flag are read from that store, and new
 * pictures and answers go straight to it; closing the modal and cancelling both end in the account
 * store's cancelCaptcha.
 */
import { observer } from 'mobx-react-lite'
import type { UserDataStore } from 'src/stores/user-data/user-data-store'
import { Modal } from '../UI/Modal/Modal'
import { useTranslation } from '../UI/use-translation'
import { Captcha } from './Captcha'

/** What the server asks before it takes an account form. */
export const CaptchaModal = observer(function CaptchaModal({ store }: { store: UserDataStore }) {
  const t = useTranslation()
  const { oRlCaptcha, oProcessing, requestCaptcha, confirmCaptcha } = store._userDataValidatorStore._anonRlStore
  if (!oRlCaptcha) return null
  return (
    <Modal comesByItself={false} label={t('headers.content.captcha_header')} onClose={store.cancelCaptcha}>
      <Captcha
        processing={oProcessing}
        image={oRlCaptcha.captchaImageUrl}
        showIncorrectAnswerMsg={oRlCaptcha.showIncorrectAnswerMsg}
        onNextImage={requestCaptcha}
        onConfirm={confirmCaptcha}
        onCancel={store.cancelCaptcha}
        hideCancelButton
      />
    </Modal>
  )
})
