/*
 * Puts the profile preview into a modal that has no submit button. It keeps no state of its own:
 * ProfileForm draws it while the store has a user id, and closing calls closeProfile on that
 * store.
 */
import { observer } from 'mobx-react-lite'
import type { UserProfileStore } from 'src/stores/user-data/user-profile-store'
import { ConfirmModal } from '../UI/ConfirmModal/ConfirmModal'
import { useTranslation } from '../UI/use-translation'
import { ProfilePreview } from './ProfilePreview'

/** The profile of somebody whom a form names. */
export const ProfilePreviewModal = observer(function ProfilePreviewModal({ store }: { store: UserProfileStore }) {
  const t = useTranslation()
  return (
    <ConfirmModal title={t('content.labels.user_profile')} hideSubmitButton onCancel={store.closeProfile}>
      <ProfilePreview store={store} />
    </ConfirmModal>
  )
})
