// Runs in the page before the app's scripts: a frame that does what the app asks of the shell's own browser element. The
// shell tells each where it has been led, which a page can't know of another site. It has no storage of its own.
{
  const { createElement } = document
  document.createElement = function (name, options) {
    const element = createElement.call(document, name === 'webview' ? 'iframe' : name, options)
    if (name !== 'webview') return element
    // Everything but leading the whole window away.
    element.sandbox =
      'allow-scripts allow-same-origin allow-forms allow-popups allow-popups-to-escape-sandbox allow-modals allow-downloads'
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
        element.src = url
      },
      handleNavigation: (url, title, favicons) => {
        if (!isStep && history[place]?.url !== url) history.splice(++place, Infinity, { url })
        isStep = false
        tell('did-navigate')
        tell('page-title-updated', { title })
        tell('page-favicon-updated', { favicons })
      },
    })
  }
}
