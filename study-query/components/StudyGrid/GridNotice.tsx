import { observer } from 'mobx-react-lite'
import { useState } from 'react'
import { describeFault } from '../../search/describe-fault'
import type { Outcome } from '../../stores/qido-store'
import { t } from '../../texts'
import { Loader } from '../kit/Loader'
import { QidoButton } from '../kit/QidoButton'
import { QidoIcon } from '../kit/QidoIcon'
import { useQidoRoot } from '../qido-root-context'
import { ServerDialog } from '../QidoSettingsDialog/ServerDialog'
import styles from './GridNotice.module.css'

type Props = {
  outcome: Outcome | null
  isBusy: boolean
  /** Studies of the page, where filters leave none of them. */
  hiddenCount: number
}

/** Where the first rows would be: what is going on, or why there are none. */
export const GridNotice = observer(function GridNotice({ outcome, isBusy, hiddenCount }: Props) {
  const { settingsStore, pacsStore } = useQidoRoot()
  const [isAdding, setAdding] = useState(false)
  if (isBusy) {
    return (
      <div className={styles.wait}>
        <Loader size={48} />
        <p role="status">{t('archive.still_searching', { name: pacsStore.cSelectedPacs?.title })}</p>
      </div>
    )
  }
  if (!settingsStore.oPacsServers.length) {
    return (
      <div className={styles.notice}>
        <QidoIcon name="dataStorage" size={80} />
        <QidoButton fillMode="flat" startIcon="plus" onClick={() => setAdding(true)}>
          {t('buttons.add_pacs_server')}
        </QidoButton>
        {isAdding && <ServerDialog server={null} onClose={() => setAdding(false)} />}
      </div>
    )
  }
  if (hiddenCount) {
    return (
      <div className={styles.notice}>
        <QidoIcon name="filter" size={80} />
        <b>{t('controls.hidden_rows', { count: hiddenCount })}</b>
      </div>
    )
  }
  if (!outcome) return null
  const { server, error } = outcome
  return (
    <div className={styles.notice} data-failed={error ? true : undefined}>
      <QidoIcon name={error ? 'dataStorage' : 'preview'} size={80} />
      <b>{t(error ? 'flash.errors.something_went_wrong' : 'content.descriptions.no_result_found')}</b>
      <span>{server}</span>
      {error && <p>{describeFault(error, server)}</p>}
    </div>
  )
})
