/*
 * Renders one webview tab and, while its store says so, a floating form for the address, anchored
 * to the tab's own element. What is typed lives in the tab's store: the field writes it there with
 * `setInputUrl`, submitting calls `applyUrl` and then closes the panel. The toggle button works on
 * the active tab of the strip; in the vertical list it appears for private tabs alone, disabled,
 * as a mark.
 */
import { observer } from 'mobx-react-lite'
import { useMemo, useState } from 'react'
import type { WebviewNavigatorStore } from 'src/stores/web-apps/webview-navigator-store'
import { useSession } from '../contexts'
import { copyText } from '../copy-text'
import { Form } from '../UI/Form/Form'
import { IconButton } from '../UI/IconButton/IconButton'
import { Input } from '../UI/Input/Input'
import { FloatActions } from '../UI/PopupActions/FloatActions'
import { Portal, PortalTarget } from '../UI/Portal/Portal'
import { useTranslation } from '../UI/use-translation'
import { NavigatorTab, type NavigatorTabProps } from './NavigatorTab'
import styles from './NavigatorTabs.module.css'

type Props = NavigatorTabProps<WebviewNavigatorStore>

/** A tab of the desktop app, with the field for its address below. */
export const WebviewNavigatorTab = observer(function WebviewNavigatorTab(props: Props) {
  const t = useTranslation()
  const { navigatorStore: tab, vertical } = props
  const { params, isPrivate, cFavicon, oState, oInputUrl, oShowUrl, toggleUrlPanel } = tab
  // Held as state, not as a ref: setting it renders again, and the address field needs the element
  // before it can be placed.
  const [element, setElement] = useState<HTMLDivElement | null>(null)
  const isActive = useSession().navigatorsStore.cActiveTab === tab
  // `params` may be a bare string, which carries no name to fall back on.
  const bookmarkName = typeof params === 'string' ? '' : params.name
  // `||` lets empty texts fall through as well: without a title and a bookmark name, the tab shows
  // its address, and a blank new tab the translated label.
  const name = oState.title || bookmarkName || oInputUrl || t('content.labels.navigator_new_tab')
  // Guards the button and the panel alike, so a panel left open in the store is not drawn for a
  // tab that is inactive or stands in the popup's list.
  const canToggle = isActive && !vertical
  return (
    <NavigatorTab {...props} ref={setElement} name={name} icon={cFavicon && <Favicon key={cFavicon} url={cFavicon} />}>
      {(canToggle || isPrivate) && (
        <IconButton
          icon={isPrivate ? 'shield' : 'arrowDown'}
          iconSize={16}
          box={28}
          label={t('content.descriptions.url_address')}
          opens="dialog"
          expanded={canToggle && oShowUrl}
          disabled={!canToggle}
          onClick={toggleUrlPanel}
        />
      )}
      {canToggle && oShowUrl && element && <AddressField tab={tab} anchor={element} />}
    </NavigatorTab>
  )
})

/** The app's own rules keep most pictures of other sites away. */
// oxlint-disable-next-line mobx/missing-observer -- reads no store
function Favicon({ url }: { url: string }) {
  // One failed load hides the picture for the life of this component. The caller uses the address
  // as `key`, so a new address mounts a fresh component and gets its own attempt.
  const [isMissing, setMissing] = useState(false)
  return isMissing ? null : <img src={url} alt="" width={16} height={16} onError={() => setMissing(true)} />
}

/**
 * Reads the typed address from the store itself, so typing renders this field again without help
 * from the tab around it.
 */
const AddressField = observer(function AddressField({
  tab,
  anchor,
}: {
  tab: WebviewNavigatorStore
  anchor: HTMLElement
}) {
  const t = useTranslation()
  const label = t('content.descriptions.url_address')
  // `FloatActions` takes its opener in the shape of a ref; the memo keeps that object the same
  // until the anchor changes.
  const opener = useMemo(() => ({ current: anchor }), [anchor])
  // Applying comes first, and the panel then closes without regard to what `applyUrl` returns.
  const apply = () => {
    tab.applyUrl()
    tab.closeUrlPanel()
  }
  return (
    <Portal target={PortalTarget.Actions}>
      <FloatActions
        hasFields
        label={label}
        actionsRect={anchor.getBoundingClientRect()}
        openerRef={opener}
        onClose={tab.closeUrlPanel}
      >
        <Form className={styles.address} onSubmit={apply}>
          <Input
            name="navigatorUrl"
            type="url"
            label={label}
            autoSelect
            value={tab.oInputUrl}
            onChange={tab.setInputUrl}
            onFocus={({ currentTarget }) => currentTarget.select()}
            rightIcons={[
              {
                icon: 'copy',
                tooltip: t('content.descriptions.copy_url_address'),
                // Copies the text as it stands in the field, including edits that have not been
                // applied.
                onClick: () => copyText(tab.oInputUrl),
              },
            ]}
          />
        </Form>
      </FloatActions>
    </Portal>
  )
})
