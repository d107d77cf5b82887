import { Loader } from '../UI/Loader/Loader'
import styles from './AccountForm.module.css'

/** Over a form whose answer takes a while; at once it would only flicker. */
// oxlint-disable-next-line mobx/missing-observer -- reads no store
export const SendingLoader = () => (
  <div className={styles.sending}>
    <Loader />
  </div>
)
