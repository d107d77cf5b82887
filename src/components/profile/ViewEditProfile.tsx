import { observer } from 'mobx-react-lite'
import { CaptchaModal } from '../auth/CaptchaModal'
import { attempt } from '../attempt'
import { AuthStoreContext } from '../contexts'
import type { AccountEditor } from 'src/stores/session/profiles'
import { Button } from '../UI/Button/Button'
import { Placeholder } from '../UI/Placeholder/Placeholder'
import { Preloader } from '../UI/Preloader/Preloader'
import { PanelTitle, SubHeader } from '../UI/SubHeader/SubHeader'
import { useTranslation } from '../UI/use-translation'
import { DeletionDialogs } from './DeletionDialogs'
import { GuardedDialogs } from './GuardedDialogs'
import { ProfileForm, type ProfileFormProps } from './ProfileForm'

type Props = Omit<ProfileFormProps, 'store'> & {
  editor: AccountEditor
  /** Somebody's account was deleted. */
  onDelete?: () => void
}

/** The one place where an account that exists is changed: one's own, or that of somebody in a company. */
export const ViewEditProfile = observer(function ViewEditProfile({ editor, onDelete, ...props }: Props) {
  const t = useTranslation()
  const store = editor.editProfileStore
  const { edition, hasFailed } = store
  return (
    <AuthStoreContext value={editor.authStore}>
      {edition > 0 ? (
        <ProfileForm key={edition} store={store} {...props} />
      ) : (
        <>
          <SubHeader onClose={props.onClose}>
            <PanelTitle>{props.title}</PanelTitle>
          </SubHeader>
          {hasFailed ? (
            <Placeholder
              fullHeight
              icon="privateUser"
              title={t('content.descriptions.no_profile_data_title')}
              after={<Button onClick={attempt(store.load)}>{t('buttons.try_again')}</Button>}
            />
          ) : (
            <Preloader loading transparent />
          )}
        </>
      )}
      <GuardedDialogs store={store} />
      <DeletionDialogs store={store} onDone={onDelete} />
      <CaptchaModal store={store} />
    </AuthStoreContext>
  )
})
