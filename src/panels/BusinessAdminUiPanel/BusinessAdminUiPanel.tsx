/*
 * Lets a company's administrator edit, confirm or decline the account of a member. The open
 * account comes from oCompanyAdmin, and its editor goes to ViewEditProfile together with what is
 * locked in this role. Around that lie three questions and notices: what approving means, whether
 * to leave unsaved changes, and that the account was confirmed. Their state is in the stores,
 * apart from the two flags of the approval guide.
 */
import { observer } from 'mobx-react-lite'
import { useState } from 'react'
import { useSession } from 'src/components/contexts'
import { ViewEditProfile } from 'src/components/profile/ViewEditProfile'
import { Checkbox } from 'src/components/UI/Checkbox/Checkbox'
import { ConfirmModal } from 'src/components/UI/ConfirmModal/ConfirmModal'
import { useTranslation } from 'src/components/UI/use-translation'
import { AccountType } from 'src/core/accounts/account-types'
import { PanelId } from 'src/core/base/panel-id'
import { FullscreenButton } from '../FullscreenButton'

/** The account of somebody who belongs to a company, or asks to. */
export const BusinessAdminUiPanel = observer(function BusinessAdminUiPanel() {
  const t = useTranslation()
  const { oCompanyAdmin, cFormattedUserData } = useSession()
  const account = oCompanyAdmin?.oActiveChildAccount
  if (!account) return null
  const { confirmed, editor } = account
  // May be missing. Then accountType is undefined and isSolved false, so the approval guide
  // doesn't show.
  const store = editor.editProfileStore.oPart
  const accountType = store?.accountType
  // A token means that the captcha is solved. An empty or absent one counts as unsolved.
  const isSolved = Boolean(store?._userDataValidatorStore._anonRlStore.oRlToken)
  // Taken here and not above, because past the early return oCompanyAdmin is known to exist.
  const { closeChildAccount, declineRequest, handleSaved, oShowConfirmedModal } = oCompanyAdmin
  // While oNextChildAccount is set, a switch to another account waits for an answer: cancelling
  // clears it and stays here, confirming goes on to that account.
  const { oNextChildAccount, setNextChildAccount, changeChildAccount } = oCompanyAdmin
  // This is the type of whoever is signed in, while accountType above is that of the account being
  // edited. The email can be changed only if the edited account is confirmed and the signed-in one
  // is a company.
  const isCompany = cFormattedUserData?.accountType === AccountType.Company
  return (
    <>
      <ViewEditProfile
        key={editor.authStore._id}
        editor={editor}
        title={t('content.labels.company_profile_administration')}
        actions={<FullscreenButton panel={PanelId.BusinessAdmin} />}
        adminMode={{
          disableFieldState: accountType !== AccountType.Company,
          disableChangeEmail: !confirmed || !isCompany,
        }}
        onClose={closeChildAccount}
        onDecline={confirmed ? undefined : declineRequest}
        onSaved={handleSaved}
        onDelete={closeChildAccount}
      />
      {/* After the captcha, which would lie over it. */}
      {!confirmed && accountType && isSolved && <CompanyAccountApprovalModal />}
      {oNextChildAccount && (
        <ConfirmModal
          warning
          title={t('modal.leave_unsaved')}
          onCancel={() => setNextChildAccount(null)}
          onConfirm={() => changeChildAccount(oNextChildAccount)}
        />
      )}
      {oShowConfirmedModal && (
        <ConfirmModal description={t('modal.confirmed_verification_text')} onConfirm={closeChildAccount} />
      )}
    </>
  )
})

/** Says once what approving means. */
const CompanyAccountApprovalModal = observer(function CompanyAccountApprovalModal() {
  const t = useTranslation()
  const { oShowCompanyAccountApprovalGuide, setShowCompanyAccountApprovalGuide } = useSession().userSettingsStore
  // Hides the guide for as long as this component stays mounted, whatever the setting says.
  // Without it, confirming with the box unticked would leave the guide open, as the setting stays
  // true.
  const [isRead, setIsRead] = useState(false)
  const [isEnough, setIsEnough] = useState(false)
  if (isRead || !oShowCompanyAccountApprovalGuide) return null
  return (
    <ConfirmModal
      alignLeft
      title={t('modal.company_account_approval_title')}
      description={t('modal.company_account_approval_desc')}
      onConfirm={() => {
        setIsRead(true)
        // The box says "don't show again" and the setting says "show", hence the negation: ticked
        // stores false, unticked stores true, and the guide comes back with the next mount.
        setShowCompanyAccountApprovalGuide(!isEnough)
      }}
    >
      <Checkbox
        name="companyAccountApprovalGuide"
        label={t('content.labels.dont_show_again')}
        value={isEnough}
        onChange={setIsEnough}
      />
    </ConfirmModal>
  )
})
