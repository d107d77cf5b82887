/*
 * Shows the profile that the session holds in oViewProfile, or nothing if there is none. The outer
 * component picks the store and the inner one draws it, with the actions for the contact in the
 * header and the local alias above the preview. What appears depends on how far the store has got:
 * the actions need loaded data, the alias only the user ID.
 */
import { observer } from 'mobx-react-lite'
import { useState } from 'react'
import { ContactActions } from 'src/components/contacts/ContactActions/ContactActions'
import { useSession } from 'src/components/contexts'
import { AliasEditor } from 'src/components/profile/AliasEditor'
import { FoldSection } from 'src/components/profile/FoldSection'
import profile from 'src/components/profile/Profile.module.css'
import { ProfilePreview } from 'src/components/profile/ProfilePreview'
import { PopupActions } from 'src/components/UI/PopupActions/PopupActions'
import { PanelTitle, SubHeader } from 'src/components/UI/SubHeader/SubHeader'
import { useTranslation } from 'src/components/UI/use-translation'
import type { UserProfileStore } from 'src/stores/user-data/user-profile-store'
import { PanelContent } from '../PanelContent/PanelContent'

/** Somebody else's profile, and what this person calls them. */
export const ViewProfileUiPanel = observer(function ViewProfileUiPanel() {
  const store = useSession().oViewProfile
  // The key makes React start over for another store, so the alias section is open again and no
  // state is carried over from the profile before.
  return store && <ViewProfile key={store._id} store={store} />
})

const ViewProfile = observer(function ViewProfile({ store }: { store: UserProfileStore }) {
  const t = useTranslation()
  const { closeViewProfile, userId } = useSession()
  const [isAliasOpen, setIsAliasOpen] = useState(true)
  // The two user IDs differ in meaning: userId is the person signed in, oUserId the one looked at.
  // If they are equal, the alias section is left out and the actions run in selfMode.
  const { oUserId, oData } = store
  return (
    <>
      <SubHeader onClose={closeViewProfile}>
        <PanelTitle>{t('content.labels.user_profile')}</PanelTitle>
        {oData && !oData.failed && (
          <PopupActions openerTooltipText={t('buttons.more_options')}>
            {() => <ContactActions contact={oData.contact} selfMode={oUserId === userId} />}
          </PopupActions>
        )}
      </SubHeader>
      <PanelContent useColumn>
        <div className={profile.panel}>
          {oUserId && oUserId !== userId && (
            <FoldSection
              title={t('content.labels.local_alias')}
              isOpen={isAliasOpen}
              onToggle={() => setIsAliasOpen(!isAliasOpen)}
            >
              <AliasEditor userId={oUserId} />
            </FoldSection>
          )}
          <ProfilePreview store={store} />
        </div>
      </PanelContent>
    </>
  )
})
