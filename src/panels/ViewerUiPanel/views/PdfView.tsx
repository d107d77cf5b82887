/*
 * Shows one or more PDF files as pages in a scrolling element. PdfPages does the drawing and
 * reports back through callbacks, which end the loader, update the page count or pass a failure to
 * the store.
 */
import { observer } from 'mobx-react-lite'
import { useEffect, useState } from 'react'
import { useSession } from 'src/components/contexts'
import { Loader } from 'src/components/UI/Loader/Loader'
import { ViewerDicomPdfStore } from 'src/stores/viewer/sources/viewer-dicom-pdf-store'
import type { ViewerSrc } from 'src/stores/viewer/sources/viewer-src'
import film from '../film.module.css'
import styles from './PdfView.module.css'
import { PdfPages } from './pdf-pages'
import type { ViewProps } from './view-props'

/** The pages of a document. */
export const PdfView = observer(function PdfView({ source, store, tile }: ViewProps<ViewerSrc>) {
  const session = useSession()
  // State and not a ref: setting it renders again, and the effect below then finds the element.
  const [scroll, setScroll] = useState<HTMLElement | null>(null)
  const [isLoading, setIsLoading] = useState(true)
  const [place, setPlace] = useState('')
  // Joined into one string, which React compares by value: a new array with the same addresses
  // doesn't open the document again.
  const urls = store instanceof ViewerDicomPdfStore ? store.oUrls.join(' ') : store.oUrl

  useEffect(() => {
    if (!scroll || !urls) return
    const pages = new PdfPages(scroll, {
      openUrl: url => void session.openExternalUrl(url),
      onFirstPage: () => setIsLoading(false),
      onPage: (page, count) => setPlace(`${page} / ${count}`),
      onFailure(error) {
        console.warn('A document can’t be shown:', error)
        store.viewError()
      },
    })
    void pages.open(urls.split(' '))
    const release = store.registerControls(tile, pages)
    return () => {
      // The store lets go of the controls first, so that it can't call pages that are already
      // destroyed.
      release()
      pages.destroy()
    }
  }, [scroll, urls, session, store, tile])

  return (
    <>
      <div ref={setScroll} className={styles.scroll} role="document" aria-label={source.name} tabIndex={0} />
      {isLoading && <Loader transparent className={film.onFilm} />}
      {place && <span className={styles.count}>{place}</span>}
    </>
  )
})
