import { observer } from 'mobx-react-lite'
import { createPortal } from 'react-dom'
import { ToastContainer } from 'react-toastify/unstyled'
import 'react-toastify/ReactToastify.css'
import { useQidoRoot } from './qido-root-context'
import styles from './Notices.module.css'

/** Beside the page, not in it: a dialog takes the page out of reach, but not what is said meanwhile. */
export const Notices = observer(function Notices() {
  const { settingsStore } = useQidoRoot()
  return createPortal(
    <ToastContainer
      className={styles.notices}
      position="bottom-right"
      autoClose={5000}
      closeOnClick={false}
      closeButton={false}
      theme={settingsStore.oDarkMode ? 'dark' : 'light'}
      transition={false}
      newestOnTop={false}
      rtl={false}
      pauseOnFocusLoss
      pauseOnHover
      draggable
      stacked
    />,
    document.body,
  )
})
