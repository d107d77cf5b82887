import type { IframeNavigatorStore } from 'src/stores/web-apps/iframe-navigator-store'
import { NavigatorTab, type NavigatorTabProps } from './NavigatorTab'

// oxlint-disable-next-line mobx/missing-observer -- a tab's bookmark stays as it is
export const IframeNavigatorTab = (props: NavigatorTabProps<IframeNavigatorStore>) => (
  <NavigatorTab {...props} name={props.navigatorStore.bookmark.name || props.navigatorStore.bookmark.url} />
)
