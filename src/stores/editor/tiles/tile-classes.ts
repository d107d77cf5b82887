/** The classes by which tiles are known in the text; received, copied and exported messages are read by them too. */
export const FILE_TILE = 'fileGridContainer'
export const LINK_TILE = 'linkPreviewContainer'
export const FILE_BUTTON = 'fileGridButton'
export const LINK_BUTTON = 'linkPreviewButton'
/** What can't be written into. */
export const NOT_EDITABLE = 'not-editable'

/** Each stands for one file or one link, and is taken or left as a whole. */
export const TILES = `.${FILE_TILE}, .${LINK_TILE}`
export const TILE_BUTTONS = `.${FILE_BUTTON}, .${LINK_BUTTON}`
