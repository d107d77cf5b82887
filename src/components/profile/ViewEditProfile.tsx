/*
 * Takes the editing store from the editor and, once that store has an edition, draws the form
 * together with the dialogs for guarded changes, deletion and the captcha, which share the store.
 * Before that, a header with the title stays in place, so the panel can be closed while it loads
 * or after it has failed.
 */
import { observer } from 'mobx-react-lite'
import type { AccountEditor } from 'src/stores/user-data/account-editor'
import type { EditProfileStore } from 'src/stores/user-data/edit-profile-store'
import { attempt } from '../attempt'
import { CaptchaModal } from '../auth/CaptchaModal'
import { AuthStoreContext } from '../contexts'
import { Button } from '../UI/Button/Button'
import { usePart } from '../UI/part'
import { Placeholder } from '../UI/Placeholder/Placeholder'
import { Preloader } from '../UI/Preloader/Preloader'
import { PanelTitle, SubHeader } from '../UI/SubHeader/SubHeader'
import { useTranslation } from '../UI/use-translation'
import { DeletionDialogs } from './DeletionDialogs'
import { GuardedDialogs } from './GuardedDialogs'
import styles from './Profile.module.css'
import { ProfileForm, type ProfileFormProps } from './ProfileForm'

type Props = Omit<ProfileFormProps, 'store'> & {
  editor: AccountEditor
  /** Somebody's account was deleted. */
  onDelete?: () => void
}

/** The one place where an account that exists is changed: one's own, or that of somebody in a company. */
export const ViewEditProfile = observer(function ViewEditProfile({ editor, onDelete, ...props }: Props) {
  // As long as there is no store, notice is what gets drawn under the header.
  const { part: store, notice } = usePart(editor.editProfileStore)
  // The edition also serves as the key of ProfileForm: a new one mounts the form afresh, so that
  // it takes its starting values from the store again. The dialogs carry no such key and keep
  // their state.
  if (store?.edition) {
    return (
      <AuthStoreContext value={editor.authStore}>
        <ProfileForm key={store.edition} store={store} {...props} />
        <GuardedDialogs store={store} />
        <DeletionDialogs store={store} onDone={onDelete} />
        <CaptchaModal store={store} />
      </AuthStoreContext>
    )
  }
  return (
    <>
      <SubHeader onClose={props.onClose}>
        <PanelTitle>{props.title}</PanelTitle>
      </SubHeader>
      {store ? <Loading store={store} /> : notice}
    </>
  )
})

const Loading = observer(function Loading({ store }: { store: EditProfileStore }) {
  const t = useTranslation()
  // No failure means that loading still goes on, since this is drawn only while the store has no
  // edition.
  if (!store.hasFailed) return <Preloader loading transparent />
  return (
    <Placeholder
      icon="privateUser"
      title={t('content.descriptions.no_profile_data_title')}
      after={
        <Button className={styles.again} onClick={attempt(store.load)}>
          {t('buttons.try_again')}
        </Button>
      }
    />
  )
})
