import { ComingFilter } from '../ChatPanel/ComingFilter'

/** Tags don't narrow the chat yet. */
// oxlint-disable-next-line mobx/missing-observer -- reads no store
export const ChatTags = () => <ComingFilter label="content.descriptions.opener_tags" />
