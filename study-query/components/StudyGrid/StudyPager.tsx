/*
 * Draws the bar below the study list: how many studies are chosen, buttons to the page before and
 * after, where the reader stands, and a button that brings back rows hidden by filters. All
 * numbers but the hidden count come from the store, and a page button only asks the store to move.
 * While the store is busy both page buttons are off and the position is blank.
 */
import { observer } from 'mobx-react-lite'
import { QIDO_PAGE_SIZE } from '../../search/qido-query-builder'
import { t } from '../../texts'
import { Count } from '../kit/Count'
import { QidoButton } from '../kit/QidoButton'
import { useQidoRoot } from '../qido-root-context'
import styles from './StudyPager.module.css'

type Props = {
  /** Rows of the page that filters hide. */
  hiddenCount: number
  onShowHidden: () => void
}

export const StudyPager = observer(function StudyPager({ hiddenCount, onShowHidden }: Props) {
  const { qidoStore } = useQidoRoot()
  const { oBusy, oCurrentPage, oEntities, oTotalCount, oIsTotalKnown, cHasNextPage, goToPage } = qidoStore
  const chosenCount = qidoStore.oSelectionOrderedUids.length
  // Pages count from 1. If a page held 50, page 3 with 20 rows would run from 101 to 120. On an
  // empty page last falls below first, so both are shown only when there are rows.
  const first = (oCurrentPage - 1) * QIDO_PAGE_SIZE + 1
  const last = first + oEntities.length - 1
  // Each replace changes the first match only, so a translation can use each placeholder once.
  const items = t('content.descriptions.items_count')
    .replace('{0}', String(first))
    .replace('{1}', String(last))
    .replace('{2}', String(oTotalCount))
  // Rounded up so that a last page that is partly full counts too. It is shown only when the total
  // is known; the next button goes by cHasNextPage instead.
  const pagesCount = Math.ceil(oTotalCount / QIDO_PAGE_SIZE)
  return (
    <footer className={styles.pager}>
      <span className={styles.chosen}>{chosenCount > 0 && <Count>{chosenCount}</Count>}</span>
      <QidoButton
        fillMode="flat"
        startIcon="arrowLeft"
        aria-label={t('controls.previous_page')}
        disabled={oBusy || oCurrentPage === 1}
        onClick={() => void goToPage(oCurrentPage - 1)}
      />
      <span className={styles.page}>
        {oEntities.length > 0 && !oBusy && (oIsTotalKnown ? `${oCurrentPage} / ${pagesCount}` : oCurrentPage)}
      </span>
      <QidoButton
        fillMode="flat"
        startIcon="arrowRight"
        aria-label={t('controls.next_page')}
        disabled={oBusy || !cHasNextPage}
        onClick={() => void goToPage(oCurrentPage + 1)}
      />
      {oEntities.length > 0 && !oBusy && (
        <span className={styles.items}>{oIsTotalKnown ? items : `${first} - ${last}`}</span>
      )}
      {hiddenCount > 0 && (
        <QidoButton
          fillMode="flat"
          startIcon="filter"
          iconSize={16}
          className={styles.hidden}
          title={t('controls.clear')}
          onClick={onShowHidden}
        >
          <span>{t('controls.hidden_rows', { count: hiddenCount })}</span>
        </QidoButton>
      )}
    </footer>
  )
})
