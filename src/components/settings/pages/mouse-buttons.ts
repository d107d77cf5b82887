/*
 * Maps each mouse button to its label and to the setting that holds its tool, so that the settings
 * page and the tool dialog can treat the buttons alike. The Record type demands an entry for each
 * member of MouseButtonBind.
 */
import type { TextKey } from 'src/core/language/i18n'
import { MouseButtonBind, type ViewerBind } from 'src/core/viewer/viewer-tools'
import type { UserSettingsStore } from 'src/stores/settings/user-settings-store'

type MouseButton = {
  label: TextKey
  read(user: UserSettingsStore): ViewerBind
  write(user: UserSettingsStore, tool: ViewerBind): void
}

/** The buttons whose tool the user chooses. */
export const MOUSE_BUTTONS: Readonly<Record<MouseButtonBind, MouseButton>> = {
  [MouseButtonBind.Right]: {
    label: 'content.labels.right_mouse_key',
    read: user => user.oViewerRightClickBind,
    write: (user, tool) => user.setViewerRightClickBind(tool),
  },
  [MouseButtonBind.Middle]: {
    label: 'content.labels.middle_mouse_click',
    read: user => user.oViewerMiddleClickBind,
    write: (user, tool) => user.setViewerMiddleClickBind(tool),
  },
}
