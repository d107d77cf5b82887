/*
 * Opens the profile editor for the signed-in user while the session holds an editor store for it,
 * and closes it again after saving.
 */
import { observer } from 'mobx-react-lite'
import { useSession } from 'src/components/contexts'
import { ViewEditProfile } from 'src/components/profile/ViewEditProfile'
import { useTranslation } from 'src/components/UI/use-translation'
import { PanelId } from 'src/core/base/panel-id'
import { FullscreenButton } from '../FullscreenButton'

/** One's own account. */
export const MyProfileUiPanel = observer(function MyProfileUiPanel() {
  const t = useTranslation()
  const { oMyProfile, closeMyProfile, updateUserData } = useSession()
  // The user data are renewed before closing; if that fails, the panel stays open.
  const handleSaved = async () => {
    await updateUserData()
    closeMyProfile()
  }
  // Another account id brings a fresh editor.
  return (
    oMyProfile && (
      <ViewEditProfile
        key={oMyProfile.authStore._id}
        editor={oMyProfile}
        title={t('buttons.my_profile')}
        actions={<FullscreenButton panel={PanelId.MyProfile} />}
        onClose={closeMyProfile}
        onSaved={handleSaved}
      />
    )
  )
})
