// The start screen wears what the app will wear: the colours that an installed app has kept, else its first ones.
;(() => {
  try {
    const { dark, color } = JSON.parse(localStorage.getItem('StartLook') || '{}')
    const { classList, style } = document.documentElement
    if (dark) classList.add('dark')
    if (color) style.setProperty('--splash-color', `${Number(color.hue)}, ${Number(color.saturation)}%`)
  } catch (error) {
    console.log('The start screen keeps its own colours:', error)
  }
})()
