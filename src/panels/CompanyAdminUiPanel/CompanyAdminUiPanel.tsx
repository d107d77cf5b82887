/*
 * Shows one of two views, chosen by whether a company is active: the list of companies, or a
 * search among the people of the active one. Clicking a company calls openCompany and the back
 * button calls closeActiveCompany, so the way in and out runs through the store and no view state
 * is kept here. The search view is wrapped in a context that carries the company's own
 * searchStore.
 */
import { observer } from 'mobx-react-lite'
import { AdvancedSearch } from 'src/components/contacts/AdvancedSearch/AdvancedSearch'
import { UsersList } from 'src/components/contacts/UsersList/UsersList'
import { SearchContext, useSession } from 'src/components/contexts'
import { Button } from 'src/components/UI/Button/Button'
import { PanelTitle, SubHeader } from 'src/components/UI/SubHeader/SubHeader'
import { useTranslation } from 'src/components/UI/use-translation'
import { getContactFullName } from 'src/stores/contacts/contact-names'

/** The companies that somebody administers, and the people of one. */
export const CompanyAdminUiPanel = observer(function CompanyAdminUiPanel() {
  const t = useTranslation()
  const { oCompanyAdmin, userSettingsStore } = useSession()
  // Without this store there is nothing to administer, and the whole panel stays empty.
  if (!oCompanyAdmin) return null
  // The methods are passed on as bare handlers, so they must work without being called on
  // oCompanyAdmin.
  const { oActiveCompany, oActiveChildAccount, oCompanies, openCompany, openChildAccount } = oCompanyAdmin
  return (
    <>
      <SubHeader onClose={oCompanyAdmin.closeCompanyAdmin}>
        {oActiveCompany && (
          <Button
            icon="arrowLeft"
            lightShadow
            label={t('headers.content.business')}
            onClick={oCompanyAdmin.closeActiveCompany}
          />
        )}
        <PanelTitle>
          {oActiveCompany ? getContactFullName(oActiveCompany.company) : t('headers.content.business')}
        </PanelTitle>
      </SubHeader>
      {oActiveCompany ? (
        <SearchContext value={oActiveCompany.searchStore}>
          <AdvancedSearch activeId={oActiveChildAccount?.userId} onItemClick={openChildAccount} />
        </SearchContext>
      ) : (
        <UsersList
          items={oCompanies}
          use24HourTime={userSettingsStore.oUse24HourTime}
          timezone={userSettingsStore.oTimezone}
          onItemClick={openCompany}
        />
      )}
    </>
  )
})
