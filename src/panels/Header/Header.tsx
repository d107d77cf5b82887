import { Logo } from 'src/components/UI/Logo/Logo'
import { Portal, PortalTarget } from 'src/components/UI/Portal/Portal'

export const Header = () => (
  <Portal target={PortalTarget.Header}>
    <Logo />
  </Portal>
)
