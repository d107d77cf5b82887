/*
 * Offers the message filters of the chat in a popup, with a row for all of them on top and two
 * groups below. Ticks are read from the filters in the chat store and every click goes back to an
 * action there, so nothing is kept here. The opener is marked as active as soon as not everything
 * is on.
 */
import { observer } from 'mobx-react-lite'
import type { TextKey } from 'src/core/language/i18n'
import type { ChatFilters } from 'src/storage/records'
import { areAllOn, areMixed, QMAIL_KINDS } from 'src/stores/chat/chat-filters'
import { useSession } from '../../contexts'
import { ActionButton } from '../../UI/ActionButton/ActionButton'
import { ActionGroup } from '../../UI/ActionButton/ActionGroup'
import { ListOpener } from '../../UI/ListOpener/ListOpener'
import { PopupActions } from '../../UI/PopupActions/PopupActions'
import { useTranslation } from '../../UI/use-translation'
import filters from '../ChatPanel/ChatPanel.module.css'

/**
 * One row of the menu. The key names the filter that it reads and toggles, and inner sets the row
 * apart as part of the one above.
 */
type Row = { key: keyof ChatFilters; label: TextKey; inner?: boolean }

/**
 * Order and grouping on the screen. The key of a group's first row also identifies the group, so
 * no group may be empty. Being inner is a matter of looks alone: which kinds make the qmails row
 * mixed is decided by QMAIL_KINDS, so a new inner row may have to be added there too.
 */
const SECTIONS: readonly (readonly Row[])[] = [
  [
    { key: 'incoming', label: 'content.descriptions.filter_incoming' },
    { key: 'outgoing', label: 'content.descriptions.filter_outgoing' },
    { key: 'read', label: 'content.descriptions.filter_read' },
    { key: 'completed', label: 'content.descriptions.filter_uncompleted' },
  ],
  [
    { key: 'qmails', label: 'content.descriptions.filter_qmails' },
    { key: 'allQmails', label: 'content.descriptions.filter_all_qmails', inner: true },
    { key: 'attachments', label: 'content.descriptions.filter_attachments', inner: true },
    { key: 'invitations', label: 'content.descriptions.filter_invitations', inner: true },
    { key: 'calls', label: 'content.descriptions.filter_calls' },
    { key: 'system', label: 'content.descriptions.filter_system' },
  ],
]

/** Which kinds of messages are shown. */
export const ChatDialogs = observer(function ChatDialogs() {
  const t = useTranslation()
  // The actions are called without their store, so they must be bound to it.
  const { oFilters, toggleFilter, toggleDialogs, resetDialogs } = useSession().chatStore
  // The top row asks for a mixed state first and uses this only when there is none.
  const isAll = areAllOn(oFilters)
  return (
    <PopupActions
      renderOpener={(isOpen, toggle) => (
        <ListOpener isOpen={isOpen} active={!isAll} onClick={toggle} onReset={resetDialogs}>
          {t('content.descriptions.opener_dialogs')}
        </ListOpener>
      )}
    >
      {() => (
        <>
          <ActionGroup>
            <ActionButton checked={areMixed(oFilters) ? 'mixed' : isAll} onClick={toggleDialogs}>
              {t('content.descriptions.chat_filters_all')}
            </ActionButton>
          </ActionGroup>
          {SECTIONS.map(rows => (
            <ActionGroup key={rows[0].key}>
              {rows.map(({ key, label, inner }) => (
                <ActionButton
                  key={key}
                  className={inner ? filters.inner : undefined}
                  checked={key === 'qmails' && areMixed(oFilters, QMAIL_KINDS) ? 'mixed' : oFilters[key]}
                  onClick={() => toggleFilter(key)}
                >
                  {t(label)}
                </ActionButton>
              ))}
            </ActionGroup>
          ))}
        </>
      )}
    </PopupActions>
  )
})
