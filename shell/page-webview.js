// Runs in the page before the app's scripts: a frame that does what the app asks of the shell's own browser element. The
// shell tells each where it has been led, which a page can't know of another site. It has no storage of its own.
{
  /** Everything but leading the whole window away. */
  const ALLOWED =
    'allow-scripts allow-same-origin allow-forms allow-popups allow-popups-to-escape-sandbox allow-modals allow-downloads'
  const { createElement } = document
  document.createElement = function (name, options) {
    const element = createElement.call(document, name === 'webview' ? 'iframe' : name, options)
    if (name !== 'webview') return element
    element.sandbox = ALLOWED
    /** The page that the app has asked for, until it or its failure is there. */
    let wanted = ''
    /** The PDF that is being opened. */
    let opening = ''
    const history = []
    let place = -1
    /** A step within the history, not a new page. */
    let isStep = false
    const go = () => {
      isStep = true
      element.src = history[place].url
    }
    const tell = (type, facts) => element.dispatchEvent(Object.assign(new Event(type), facts))
    return Object.assign(element, {
      getURL: () => history[place]?.url ?? '',
      canGoToOffset: offset => Boolean(history[place + offset]),
      goToOffset: offset => {
        place += offset
        go()
      },
      reload: go,
      loadURL: async url => {
        wanted = element.src = url
      },
      /** The failure of the page before may arrive after the next one was asked for, which Chromium then forgets. */
      handleFailure: url => {
        const next = wanted && new URL(wanted).href !== url ? wanted : ''
        wanted = ''
        if (next) element.src = next
      },
      /** Chromium shows none in a frame that may not do everything; what follows on it may not again. */
      openPdf: url => {
        if (opening === url) return
        opening = url
        element.removeAttribute('sandbox')
        element.src = url
        element.addEventListener('load', () => (element.sandbox = ALLOWED), { once: true })
      },
      handleNavigation: (url, title, favicons) => {
        opening = wanted = ''
        if (!isStep && history[place]?.url !== url) history.splice(++place, Infinity, { url })
        isStep = false
        tell('did-navigate')
        tell('page-title-updated', { title })
        tell('page-favicon-updated', { favicons })
      },
    })
  }
}
