/*
 * Draws what the user can do with a message, as a row of quick buttons and as a popup with the
 * full menu. Both come from one array that listActions works out from the message on each render,
 * so a quick entry appears in both places. A click runs the entry's own function with the message
 * and the print function made here, wrapped in attempt.
 */
import { observer } from 'mobx-react-lite'
import { Fragment } from 'react'
import { attempt } from 'src/components/attempt'
import { useMessage, useRoot } from 'src/components/contexts'
import { ActionButton } from 'src/components/UI/ActionButton/ActionButton'
import { IconButton } from 'src/components/UI/IconButton/IconButton'
import { Separator } from 'src/components/UI/Label/Label'
import { PopupActions } from 'src/components/UI/PopupActions/PopupActions'
import { printElement } from 'src/components/UI/print-element'
import { useTranslation } from 'src/components/UI/use-translation'
import { buildAllPalettes } from 'src/core/theme/palettes'
import styles from './MessageActions.module.css'
import { listActions } from './message-actions'

/** What can be done with a message of the chat. */
export const MessageActions = observer(function MessageActions({ readonly }: { readonly?: boolean }) {
  const t = useTranslation()
  const { themeStore } = useRoot()
  const message = useMessage()
  const { oDetails, isChild, isLinked } = message
  // Stays below the hooks, which React needs in the same order on each render, whether or not
  // oDetails is there.
  if (!oDetails || readonly || isLinked || isChild) return null
  const actions = listActions(message)
  const print = async () => {
    // MessageContent puts contentEl straight into its div with the class "letter", so the parent
    // is the element that carries this class. While the content is drawn nowhere it has no parent,
    // and nothing is printed.
    const content = oDetails.contentEl?.parentElement
    if (content) await printElement(content, buildAllPalettes(false, themeStore.oColorTheme.color))
  }
  // An entry without run does nothing here, and the popup shows it disabled.
  const run = (action: (typeof actions)[number]) => attempt(() => action.run?.(message, print))
  return (
    <div className={styles.actions}>
      {actions
        .filter(({ isQuick }) => isQuick)
        .map(action => (
          <IconButton key={action.text} icon={action.icon} tooltipText={t(action.text)} onClick={run(action)} />
        ))}
      <PopupActions openerTooltipText={t('buttons.more_options')} openerClassName={styles.opener}>
        {() =>
          actions.map(action => (
            <Fragment key={action.text}>
              <ActionButton
                icon={action.icon}
                disabled={!action.run || action.isDisabled?.(message)}
                onClick={run(action)}
              >
                {t(action.text)}
              </ActionButton>
              {action.isLast && <Separator />}
            </Fragment>
          ))
        }
      </PopupActions>
    </div>
  )
})
