/*
 * Draws the card of a link into the place that the message's content keeps for it. What the sender
 * supplied is shown piece by piece, and a missing piece leaves out its element; the address is
 * there in any case. The card's button and the menu's first action share one function for opening
 * the link.
 */
import { observer } from 'mobx-react-lite'
import { createPortal } from 'react-dom'
import { useSession } from 'src/components/contexts'
import { classNames } from 'src/components/UI/class-names'
import { Icon } from 'src/components/UI/Icon/Icon'
import type { LinkEntry } from 'src/stores/chat/message-content'
import { followsText } from '../follows-text'
import { LinkPreviewPopup } from '../LinkPreviewPopup/LinkPreviewPopup'
import { CONTROLS } from '../MessageContent/copy-content'
import { useSlot } from '../use-slot'
import styles from './LinkPreview.module.css'

/** A link with what its sender's device has found there. Nothing is asked of the site itself. */
export const LinkPreview = observer(function LinkPreview({ el, data }: LinkEntry) {
  const { communicationStore, userSettingsStore, openExternalUrl } = useSession()
  // The card is drawn in here through a portal, and not where this component stands in the tree.
  const slot = useSlot(el)
  const { url, title, siteName, favicon, description, image } = data
  const { oChatGridLayout, oChatGridSize } = userSettingsStore
  // Catches its own failure, so both callers can use it as a plain click handler. A link that did
  // not open is told to the console, not to the user.
  const open = () => {
    openExternalUrl(url).catch(error => console.error('A link did not open', error))
  }
  // React passes events from a portal on to the parents in the component tree. The span around the
  // controls stops clicks there, so that the message's own handlers don't take them as well.
  return createPortal(
    <span
      className={classNames(
        styles.card,
        styles[oChatGridLayout],
        styles[oChatGridSize],
        followsText(el) && styles.apart,
      )}
      style={communicationStore.cGridResolution}
    >
      {image && <img src={image} alt="" loading="lazy" className={styles.image} />}
      {siteName && (
        <span className={styles.site} title={siteName}>
          {favicon && <img src={favicon} alt="" loading="lazy" />}
          {siteName}
        </span>
      )}
      {title && (
        <span className={styles.title} title={title}>
          {title}
        </span>
      )}
      {description && (
        <span className={styles.description} title={description}>
          {description}
        </span>
      )}
      <span className={styles.url} title={url}>
        <Icon name="link" size={16} />
        <span>{url}</span>
      </span>
      <span {...{ [CONTROLS]: '' }} onClick={event => event.stopPropagation()}>
        <button type="button" aria-label={title ?? url} title={url} className={styles.press} onClick={open} />
        <LinkPreviewPopup className={styles.menu} url={url} onOpen={open} />
      </span>
    </span>,
    slot,
  )
})
