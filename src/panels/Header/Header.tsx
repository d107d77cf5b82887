import { observer } from 'mobx-react-lite'
import { Logo } from 'src/components/UI/Logo/Logo'
import { Portal, PortalTarget } from 'src/components/UI/Portal/Portal'

export const Header = observer(() => (
  <Portal target={PortalTarget.Header}>
    <Logo />
  </Portal>
))
