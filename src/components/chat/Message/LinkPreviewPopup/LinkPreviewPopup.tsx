import { observer } from 'mobx-react-lite'
import { useSession } from 'src/components/contexts'
import { ActionButton } from 'src/components/UI/ActionButton/ActionButton'
import { PopupActions } from 'src/components/UI/PopupActions/PopupActions'
import { useTranslation } from 'src/components/UI/use-translation'
import popup from '../FilePreviewPopup/FilePreviewPopup.module.css'

export const LinkPreviewPopup = observer(function LinkPreviewPopup({
  className,
  url,
}: Record<'className' | 'url', string>) {
  const t = useTranslation()
  const { openExternalUrl } = useSession()
  const open = () => {
    openExternalUrl(url).catch(error => console.error('A link did not open', error))
  }
  // A browser may refuse the clipboard: then nothing is copied.
  const copy = () => void navigator.clipboard?.writeText(url).catch(() => undefined)
  const actions = [
    { text: 'buttons.view', icon: 'viewerPanel', run: open },
    { text: 'buttons.copy', icon: 'copy', run: copy },
  ] as const
  return (
    <PopupActions className={className} openerIcon="link" openerTooltipText={url} openerClassName={popup.opener}>
      {close =>
        actions.map(({ text, icon, run }) => (
          <ActionButton
            key={text}
            icon={icon}
            onClick={() => {
              run()
              close()
            }}
          >
            {t(text)}
          </ActionButton>
        ))
      }
    </PopupActions>
  )
})
