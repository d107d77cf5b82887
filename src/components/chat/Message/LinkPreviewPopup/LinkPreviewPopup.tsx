/*
 * Offers to open a link or to copy its address. Opening is left to the caller, so that the menu
 * and the card around it do the same; copying needs just the address.
 */
import { copyText } from 'src/components/copy-text'
import { ActionButton } from 'src/components/UI/ActionButton/ActionButton'
import { PopupActions } from 'src/components/UI/PopupActions/PopupActions'
import { useTranslation } from 'src/components/UI/use-translation'
import popup from '../FilePreviewPopup/FilePreviewPopup.module.css'

type Props = { className: string; url: string; onOpen: () => void }

/** What can be done with a link of a message. */
// oxlint-disable-next-line mobx/missing-observer -- reads no store
export function LinkPreviewPopup({ className, url, onOpen }: Props) {
  const t = useTranslation()
  // `as const` keeps the texts and icons as literal types; as plain strings they would not fit the
  // keys that `t` and the button accept.
  const actions = [
    { text: 'buttons.view', icon: 'viewerPanel', run: onOpen },
    { text: 'buttons.copy', icon: 'copy', run: () => copyText(url) },
  ] as const
  return (
    <PopupActions className={className} openerIcon="link" openerTooltipText={url} openerClassName={popup.opener}>
      {() =>
        actions.map(({ text, icon, run }) => (
          <ActionButton key={text} icon={icon} onClick={run}>
            {t(text)}
          </ActionButton>
        ))
      }
    </PopupActions>
  )
}
