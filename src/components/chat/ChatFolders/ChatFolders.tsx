import { ComingFilter } from '../ChatPanel/ComingFilter'

/** Folders don't narrow the chat yet. */
// oxlint-disable-next-line mobx/missing-observer -- reads no store
export const ChatFolders = () => <ComingFilter label="content.descriptions.opener_folders" />
