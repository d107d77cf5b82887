import { observer } from 'mobx-react-lite'
import { useLayoutEffect } from 'react'
import { useRoot } from 'src/components/contexts'
import { applyTheme } from 'src/components/UI/theme'
import { TEXT_SIZES } from 'src/core/theme/appearance'

/** Puts colours and text size on the page; every measure of text is relative to the root's. */
export const InterfaceStyler = observer(function InterfaceStyler() {
  const { themeStore, settingsStore } = useRoot()
  const { cPalettes, oDarkTheme } = themeStore
  const { size } = TEXT_SIZES[settingsStore.cInterfaceTextSize]
  useLayoutEffect(() => applyTheme(cPalettes, oDarkTheme), [cPalettes, oDarkTheme])
  useLayoutEffect(() => {
    document.documentElement.style.fontSize = `${size}px`
  }, [size])
  return null
})
