/** Text is as large as in the window around the page, which says nothing of it, but lies on the same address. */
export function followTextSize(host: Window = window.parent) {
  if (host === window) return
  const { documentElement: around } = host.document
  const apply = () => (document.documentElement.style.fontSize = around.style.fontSize)
  const observer = new MutationObserver(apply)
  observer.observe(around, { attributeFilter: ['style'] })
  // What still watches the window would keep a closed page in memory.
  addEventListener('pagehide', () => observer.disconnect())
  apply()
}
