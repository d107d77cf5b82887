/*
 * Shows the contacts with filters, invitations and a menu above them, and turns clicks on the list
 * into selections. Everything inside gets the same search through SearchContext. A click on a
 * contact makes it the active one and may then move the focus to the editor, while selecting an
 * item toggles it as a participant. The marks in the list are read back from the selection store,
 * so the store alone decides what is chosen.
 */
import { observer } from 'mobx-react-lite'
import { attempt } from 'src/components/attempt'
import { AdvancedSearch } from 'src/components/contacts/AdvancedSearch/AdvancedSearch'
import { SearchFilters } from 'src/components/contacts/AdvancedSearch/SearchFilters/SearchFilters'
import { ContactActions } from 'src/components/contacts/ContactActions/ContactActions'
import { SearchContext, useSession } from 'src/components/contexts'
import { SelectionManager } from 'src/components/contacts/SelectionManager/SelectionManager'
import { ActionButton } from 'src/components/UI/ActionButton/ActionButton'
import { Button } from 'src/components/UI/Button/Button'
import { PopupActions } from 'src/components/UI/PopupActions/PopupActions'
import { SubHeader } from 'src/components/UI/SubHeader/SubHeader'
import { useTranslation } from 'src/components/UI/use-translation'
import { Environment } from 'src/core/environment/environment'
import { PanelId } from 'src/core/base/panel-id'
import type { ShortContact } from 'src/storage/records'
import type { SessionStore } from 'src/stores/session/session-store'

/** The caret goes into the message, unless somebody has gone elsewhere meanwhile. On a phone, its keys would cover the chat. */
async function writeTo(contact: ShortContact, { selectionStore, editorStore }: SessionStore) {
  // Remembered before the wait, because the focus can move while the contact is being activated.
  const before = document.activeElement
  await selectionStore.activateContactMode(contact)
  // Focus on the body doesn't count as elsewhere: it falls back there when the focused element
  // disappears. If somebody has put the caret into another field meanwhile, both comparisons hold
  // and the focus stays there.
  const isElsewhere = document.activeElement !== before && document.activeElement !== document.body
  // The editor is read after the wait, so one that came up during the activation is found. Without
  // an editor nothing happens.
  if (!Environment.isMobileOs && !isElsewhere && !editorStore._editorUiStore.cHideEditor) editorStore.oEditor?.focus()
}

/** Where a session begins: everybody to write to, and the ways to invite somebody new. */
export const HomeUiPanel = observer(function HomeUiPanel() {
  const t = useTranslation()
  const session = useSession()
  const { dashboardSearch, selectionStore, panelsStore, inviteStore, communicationStore, isGuest } = session
  // In single mode activeId alone marks the contact, and the list gets no selected ids. Otherwise
  // the participants are passed as the selected ones.
  const { oSingleMode, cActiveContact, cActiveListParticipantsIds } = selectionStore
  // The chat shows the addressees itself.
  const showsAddressees = !panelsStore.oVisiblePanels.has(PanelId.Dialog)
  // The selection manager and savesHeight follow the same flag, so the list is told of the height
  // exactly when the manager stands above it. Guests don't get the two invitation buttons.
  return (
    <SearchContext value={dashboardSearch}>
      <SubHeader>
        <SearchFilters noVerticalMargin />
        {!isGuest && (
          <>
            <Button
              icon="conference"
              tooltipText={t('buttons.invitations_conference')}
              onClick={inviteStore.openInviteConference}
            />
            <Button
              icon="callInvitation"
              tooltipText={t('buttons.invitations_one_click')}
              onClick={attempt(inviteStore.openQuickInvite)}
            />
          </>
        )}
        <PopupActions openerTooltipText={t('buttons.more_options')}>
          {() => (
            <ActionButton onClick={attempt(() => communicationStore.readAllMessages())}>
              {t('forms.labels.read_all_chats_messages')}
            </ActionButton>
          )}
        </PopupActions>
      </SubHeader>
      {showsAddressees && <SelectionManager />}
      <AdvancedSearch
        hideInput
        savesHeight={showsAddressees}
        activeId={cActiveContact?.id}
        selectedIds={oSingleMode ? [] : cActiveListParticipantsIds}
        onItemClick={contact => void writeTo(contact, session)}
        onItemSelect={contact => void selectionStore.toggleContactParticipant(contact)}
        onUnselectAll={selectionStore.activateBlankMode}
        renderItemActions={contact => <ContactActions contact={contact} showViewProfile />}
      />
    </SearchContext>
  )
})
