/*
 * Stands in for a file that can't be displayed: it names the file, says why there is no preview,
 * and offers what can still be done. The board knows the progress of a transfer and carries out
 * the actions. While a file is being received there is a progress bar in place of the buttons.
 */
import { observer } from 'mobx-react-lite'
import { Button, ButtonTheme } from 'src/components/UI/Button/Button'
import { classNames } from 'src/components/UI/class-names'
import { Placeholder } from 'src/components/UI/Placeholder/Placeholder'
import { ProgressBar } from 'src/components/UI/ProgressBar/ProgressBar'
import { useTranslation } from 'src/components/UI/use-translation'
import { Environment } from 'src/core/environment/environment'
import { describeFileSize } from 'src/core/media/file-size'
import { ViewMode } from 'src/core/viewer/viewer-sources'
import type { ViewerBoard } from 'src/stores/viewer/viewer-board'
import type { ShownSource } from 'src/stores/viewer/sources/viewer-source'
import film from '../film.module.css'
import { useCaption } from '../use-caption'
import styles from './NoView.module.css'

type Props = { board: ViewerBoard; source: ShownSource }

/** A file that is still on its way or that nothing here can show. */
export const NoView = observer(function NoView({ board, source }: Props) {
  const t = useTranslation()
  const { name, born } = useCaption(source)
  // null means that no transfer runs. 0 is a transfer at its start and must show the bar, so the
  // checks below compare with null.
  const progress = board.getProgress(source)
  // The buttons need both a first address and no running transfer.
  const isHere = Boolean(source.srcs[0])
  // Metadata from an archive changes two things: the usual explanation, and the button to try
  // again, which other files don't get.
  const isArchived = Boolean(source.dicomWadoMetadata)
  // Used when the store gives no reason of its own, or when there is no store.
  const usual = isArchived ? 'content.labels.not_sent_by_archive' : 'content.labels.no_preview_possible_desc'
  // The size is left out when it is 0. Showing a file anyway is offered neither on a mobile system
  // nor for a source that is already in text mode, where it would change nothing.
  return (
    <div className={classNames(styles.area, film.onFilm)}>
      <Placeholder
        icon="viewerPanel"
        title={t('content.labels.no_preview_possible')}
        description={t(source.store?.oReason ?? usual)}
        after={
          <>
            <span className={styles.name}>{[name, born].filter(Boolean).join(' - ')}</span>
            {source.size > 0 && <span>{describeFileSize(source.size)}</span>}
            {progress !== null && (
              <div className={styles.progress}>
                {t('content.labels.receiving_file')}
                <ProgressBar progress={progress} />
              </div>
            )}
            {progress === null && isHere && (
              <div className={styles.actions}>
                {isArchived && (
                  <Button theme={ButtonTheme.Secondary} onClick={() => void board.tryAgain(source.id)}>
                    {t('buttons.try_again')}
                  </Button>
                )}
                {board.canSave(source) && (
                  <Button theme={ButtonTheme.Secondary} onClick={() => void board.saveFile(source.id)}>
                    {t('buttons.save')}
                  </Button>
                )}
                {!Environment.isMobileOs && source.viewMode !== ViewMode.Text && (
                  <Button theme={ButtonTheme.Secondary} onClick={() => void board.showAnyway(source.id)}>
                    {t('content.labels.show_anyway')}
                  </Button>
                )}
              </div>
            )}
          </>
        }
      />
    </div>
  )
})
