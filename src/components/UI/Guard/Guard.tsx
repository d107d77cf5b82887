import { Component, type ReactNode } from 'react'
import { Button } from '../Button/Button'
import { Placeholder } from '../Placeholder/Placeholder'
import { useTranslation } from '../use-translation'

type Props = {
  children: ReactNode
  /** Takes the place of a part too small to be tried again. */
  instead?: ReactNode
}

/** An error boundary: keeps a part that fails from taking the whole window down with it. */
export class Guard extends Component<Props, { failed: boolean }> {
  override state = { failed: false }

  static getDerivedStateFromError = () => ({ failed: true })

  override render() {
    const { children, instead = <Failure onRetry={() => this.setState({ failed: false })} /> } = this.props
    return this.state.failed ? instead : children
  }
}

function Failure({ onRetry }: { onRetry: () => void }) {
  const t = useTranslation()
  const retry = <Button icon="refresh" label={t('buttons.try_again')} onClick={onRetry} />
  return <Placeholder icon="error" description={t('flash.errors.something_went_wrong')} after={retry} />
}
