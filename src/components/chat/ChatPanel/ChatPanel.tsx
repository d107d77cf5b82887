import { Icon } from '../../UI/Icon/Icon'
import { ScrollingRow } from '../../UI/ScrollingRow/ScrollingRow'
import { ChatDialogs } from '../ChatDialogs/ChatDialogs'
import { ChatFolders } from '../ChatFolders/ChatFolders'
import { ChatPeriod } from '../ChatPeriod/ChatPeriod'
import { ChatTags } from '../ChatTags/ChatTags'
import styles from './ChatPanel.module.css'

/** What narrows the chat, in one row above its messages. */
// oxlint-disable-next-line mobx/missing-observer -- reads no store
export const ChatPanel = () => (
  <ScrollingRow className={styles.filters}>
    <Icon name="swift" size={20} className={styles.sign} />
    <ChatPeriod />
    <ChatDialogs />
    <ChatFolders />
    <ChatTags />
  </ScrollingRow>
)
