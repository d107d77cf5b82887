/*
 * Offers the backgrounds as tiles and sets the chosen one as the video modificator of the devices.
 * No background and blur take effect at once; a picture or film first has to come from the
 * backgrounds store, and the room is hidden meanwhile. Uploading runs through the same path as
 * choosing, once the store has taken the file. The store also keeps track of the pending choice,
 * which is forgotten when a simple one is made or the settings close.
 */
import { labelled } from 'src/core/language/i18n'
import { observer } from 'mobx-react-lite'
import { type ReactNode, useEffect, useRef } from 'react'
import { type Background, getSourceId } from 'src/stores/media/backgrounds-store'
import { useDevicesChoice, useSession } from '../../contexts'
import { Title } from '../../settings/pages/Title'
import { classNames } from '../../UI/class-names'
import { Icon } from '../../UI/Icon/Icon'
import { usePart } from '../../UI/part'
import { ProgressBar } from '../../UI/ProgressBar/ProgressBar'
import { useTranslation } from '../../UI/use-translation'
import styles from './BackgroundSettings.module.css'

/**
 * `isChosen` is left out for the upload tile: it then has no `aria-pressed`, as it starts
 * something and can't be chosen.
 */
type TileProps = { label: string; isChosen?: boolean; onClick: () => void; children: ReactNode }

// oxlint-disable-next-line mobx/missing-observer -- reads no store
const Tile = ({ label, isChosen, onClick, children }: TileProps) => (
  <button
    type="button"
    aria-label={label}
    title={label}
    aria-pressed={isChosen}
    className={classNames(styles.tile, isChosen && styles.chosen)}
    onClick={onClick}
  >
    {children}
  </button>
)

/** What stands behind the user: their room, sharp or blurred, a picture or a film. */
export const BackgroundSettings = observer(function BackgroundSettings() {
  const t = useTranslation()
  // `notice` stands in for the tiles as long as there is no store.
  const { part: store, notice } = usePart(useSession().userSettingsStore.backgrounds)
  const devices = useDevicesChoice()
  const { oVideoModificator: chosen, setVideoModificator } = devices
  const chooser = useRef<HTMLInputElement>(null)
  useEffect(() => {
    store?.load().catch(error => console.error('Backgrounds:', error))
    return () => store?.forgetChoice() // what arrives after a cancelled dialog changes nothing
  }, [store])
  // Has to stay below the hooks, which React needs in the same order at each render, with or
  // without a store.
  if (!store) return notice

  const isChosen = (background: Background) =>
    chosen?.type === 'BackgroundReplace' && chosen.sourceId === getSourceId(background)
  /** Until a background is there, and when it doesn't come, nobody stands in their room for all to see. */
  const hideRoom = () => devices.oVideoModificator ?? setVideoModificator({ type: 'BackgroundBlur' })
  const choose = async (background: Background) => {
    // Comes before the waiting. A background or blur that is set already stays until the new one
    // arrives; just an open room gets blurred.
    hideRoom()
    const modificator = await store.choose(background)
    // Without a modificator the setting stays as it is: the blur, or the background from before.
    if (modificator) setVideoModificator(modificator)
  }
  const chooseSimple = (modificator: typeof chosen) => {
    // Without this, a background still on its way could replace the simple choice once it arrives.
    store.forgetChoice()
    setVideoModificator(modificator)
  }
  const add = async (file: File | undefined) => {
    // Nothing was picked in the file dialog, so the room stays as it is.
    if (!file) return
    hideRoom()
    const added = await store.add(file)
    // `choose` calls `hideRoom` once more. That reads the setting from `devices` and not from
    // `chosen`, which is as old as the render that this function comes from, so it keeps what was
    // set during the upload.
    if (added) await choose(added)
  }
  const remove = (background: Background) => {
    // Nobody is to stand in their room because its picture is gone.
    if (isChosen(background)) setVideoModificator({ type: 'BackgroundBlur' })
    // Not awaited: the blur is in place before the picture goes.
    void store.remove(background)
  }
  return (
    <section>
      <Title first>{t('content.labels.background')}</Title>
      <div className={styles.tiles}>
        <Tile label={t('content.labels.background_none')} isChosen={!chosen} onClick={() => chooseSimple(null)}>
          <Icon name="blocked" size={20} />
          {t('content.labels.background_none')}
        </Tile>
        <Tile
          label={t('content.labels.background_blur')}
          isChosen={chosen?.type === 'BackgroundBlur'}
          onClick={() => chooseSimple({ type: 'BackgroundBlur' })}
        >
          <Icon name="blur" size={20} />
          {t('content.labels.background_blur')}
        </Tile>
        {[...store.oCatalogue, ...store.oOwn].map((background, i) => {
          // The same id marks the chosen tile and the one being fetched, so the progress bar
          // appears on the right picture.
          const id = getSourceId(background)
          // Numbers run on from the catalogue into the user's own: after three from the catalogue,
          // the first own one is number 4. Removing one therefore renumbers those behind it.
          const label = t(background.film ? 'content.labels.background_film' : 'content.labels.background_picture', {
            number: i + 1,
          })
          return (
            <div key={id} className={styles.place}>
              <Tile label={label} isChosen={isChosen(background)} onClick={() => void choose(background)}>
                <img src={background.url} alt="" crossOrigin="anonymous" />
                {background.film && (
                  <span className={styles.moves}>
                    <Icon name="play" size={16} />
                  </span>
                )}
              </Tile>
              {background.isOwn && (
                <button
                  type="button"
                  className={styles.remove}
                  aria-label={labelled(t('buttons.delete'), label)}
                  onClick={() => remove(background)}
                >
                  <Icon name="times" size={16} />
                </button>
              )}
              {store.oFetched?.id === id && (
                <span className={styles.progress}>
                  <ProgressBar progress={store.oFetched.progress} />
                </span>
              )}
            </div>
          )
        })}
        <Tile label={t('buttons.upload_background')} onClick={() => chooser.current?.click()}>
          <Icon name="upload" size={20} />
          {t('buttons.upload')}
        </Tile>
      </div>
      <input
        ref={chooser}
        type="file"
        hidden
        accept="image/*,video/*"
        onChange={({ target }) => {
          // Taken before the input is emptied below, as that clears its list of files too.
          const [file] = target.files ?? []
          // Browsers report no change when the same file is picked twice in a row, unless the
          // input was emptied in between.
          target.value = '' // the same file can come again
          void add(file)
        }}
      />
    </section>
  )
})
