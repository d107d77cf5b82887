/*
 * Leads a visitor from a list of account types to the account form. The outer component gets the
 * register store through usePart and shows the notice for as long as there is no store; the inner
 * one picks list or form by what the store holds.
 */
import { observer } from 'mobx-react-lite'
import type { RegisterStore } from 'src/stores/auth/register-store'
import { AccountForm } from '../account-form/AccountForm'
import { AccountTypeList } from '../account-form/AccountTypeField'
import { useAuth } from '../contexts'
import { usePart } from '../UI/part'
import { Placeholder } from '../UI/Placeholder/Placeholder'
import { useTranslation } from '../UI/use-translation'
import { CaptchaModal } from './CaptchaModal'
import styles from './auth.module.css'

type Props = { onOpenChange: (isOpen: boolean) => void }

/** From the choice of an account type to the form that is sent. */
export const SignUp = observer(function SignUp(props: Props) {
  const t = useTranslation()
  const { part: store, notice } = usePart(useAuth().registerStore)
  return (
    <>
      <h1 className={styles.title}>{t('headers.content.profile')}</h1>
      {store ? <Registration store={store} {...props} /> : notice}
    </>
  )
})

const Registration = observer(function Registration({ store, ...props }: Props & { store: RegisterStore }) {
  const t = useTranslation()
  // The form needs both a chosen type and a token. With a type but no token the list stays, and
  // the form takes its place once the token comes. CaptchaModal stands outside this choice, so it
  // stays mounted through the swap.
  const { oRlToken } = store._userDataValidatorStore._anonRlStore
  return (
    <>
      {store.accountType && oRlToken ? (
        <AccountForm store={store} {...props} />
      ) : (
        <>
          <AccountTypeList
            onChoose={type => {
              store.setAccountType(type)
              store.setAccountTypeModalIsVisible(true)
            }}
          />
          <Placeholder
            icon="registration"
            title={t('content.labels.registration_title')}
            description={t('content.labels.registration_desc')}
          />
        </>
      )}
      <CaptchaModal store={store} />
    </>
  )
})
