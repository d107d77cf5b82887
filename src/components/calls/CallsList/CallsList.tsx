/*
 * Shows incoming and held calls as two sections of the same build. The lists, the selected ids and
 * their setters come from the calls store of the root, and a click on a row hands the id of its
 * call back to the setter of its section. Each row finds its call through the context around it,
 * not through props.
 */
import { observer } from 'mobx-react-lite'
import type { ReactNode } from 'react'
import { classNames } from 'src/components/UI/class-names'
import { Icon } from 'src/components/UI/Icon/Icon'
import { Placeholder } from 'src/components/UI/Placeholder/Placeholder'
import { useTranslation } from 'src/components/UI/use-translation'
import { CallContext, useRoot } from 'src/components/contexts'
import type { TextKey } from 'src/core/language/i18n'
import type { CallStore } from 'src/stores/calls/call-store'
import { CallListItem } from './CallListItem'
import styles from './CallsList.module.css'

/**
 * What a section needs to know; it doesn't touch the store itself.
 */
type Props = {
  title: TextKey
  calls: readonly CallStore[]
  /**
   * Null, or an id that isn't in the list, leaves every row inactive.
   */
  selectedId: string | null
  /**
   * The store's setter is handed over without its store, so it must work when it is called on its
   * own.
   */
  onSelect: (id: string) => void
  /** In place of an empty list. */
  children: ReactNode
}

const Section = observer(function Section({ title, calls, selectedId, onSelect, children }: Props) {
  const t = useTranslation()
  return (
    <section aria-label={t(title)}>
      <h3 className={classNames(styles.head, calls.length > 0 && styles.filled)}>{t(title)}</h3>
      {calls.length ? (
        <ul>
          {calls.map(call => (
            <CallContext key={call.id} value={call}>
              <CallListItem active={call.id === selectedId} onClick={() => onSelect(call.id)} />
            </CallContext>
          ))}
        </ul>
      ) : (
        children
      )}
    </section>
  )
})

/** Who rings now, and whose call waits, for everybody who is signed in here. */
export const CallsList = observer(function CallsList() {
  const t = useTranslation()
  const calls = useRoot().sessionsCallsStore!
  const { cIncomingCalls, cHeldCalls, oSelectedIncomingCallId, oSelectedHeldCallId } = calls
  // The large placeholder is for a board with nothing on it at all. With no incoming call but one
  // on hold, a single line takes its place.
  const isQuiet = !cIncomingCalls.length && !cHeldCalls.length
  return (
    <>
      <Section
        title="headers.content.incoming_calls"
        calls={cIncomingCalls}
        selectedId={oSelectedIncomingCallId}
        onSelect={calls.setSelectedIncomingCallId}
      >
        {isQuiet ? (
          <Placeholder icon="incomingHoldCalls" title={t('content.labels.no_incoming_calls_title')} />
        ) : (
          <p className={styles.nothing}>
            <Icon name="incomingHoldCalls" size={20} />
            {t('content.labels.no_incoming_calls_title')}
          </p>
        )}
      </Section>
      <Section
        title="content.labels.onhold_calls"
        calls={cHeldCalls}
        selectedId={oSelectedHeldCallId}
        onSelect={calls.setSelectedHeldCallId}
      >
        <p className={styles.nothing}>{t('content.labels.no_hold_calls_title')}</p>
      </Section>
    </>
  )
})
