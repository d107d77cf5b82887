import { createRoot } from 'react-dom/client'

globalThis.INIT_LOGGER?.log('js start')

function removeSplash() {
  document.getElementById('dashboard')?.remove()
  document.getElementById('dashboard-styles')?.remove()
}

const element = document.getElementById('root')
if (element) {
  const root = createRoot(element)
  globalThis.INIT_LOGGER?.log('createRoot')
  removeSplash()
  root.render(<p>Started at {new Date().toLocaleTimeString()}</p>)
  globalThis.INIT_LOGGER?.log('root.render')
}
