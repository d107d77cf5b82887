/** What nobody has read. The index holds nothing else: whatever reads it has to say these words. */
export const IS_UNREAD = 'read = 0 AND child IS NULL'
export const UNREAD_INDEX = 'INDEXED BY Message_read_index'
