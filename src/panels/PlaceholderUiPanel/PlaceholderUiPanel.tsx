import { observer } from 'mobx-react-lite'
import { StartScreen } from 'src/components/UI/StartScreen/StartScreen'
import styles from './PlaceholderUiPanel.module.css'

/** Fills the space that the visible panels leave free. */
export const PlaceholderUiPanel = observer(() => (
  <div className={styles.panel}>
    <StartScreen />
  </div>
))
