/*
 * Collects the sections of the neighbouring files and renders them as columns under a bar that
 * changes the look. The address is read when the page loads and supplies the first state; after
 * that each change goes from state to the document and back into the address. If the address names
 * a known screen, that is rendered instead of the gallery.
 */
import { type ReactNode, useEffect, useState } from 'react'
import { createRoot } from 'react-dom/client'
import { Button, ButtonTheme } from 'src/components/UI/Button/Button'
import { SquareButton } from 'src/components/UI/SquareButton/SquareButton'
import { applyTheme } from 'src/components/UI/theme'
import { PRESET_THEMES, TEXT_SIZES, THEME_COLORS } from 'src/core/theme/appearance'
import { i18n } from 'src/core/language/i18n'
import { Language } from 'src/core/language/languages'
import { buildAllPalettes } from 'src/core/theme/palettes'
import './files/pdf-pages'
import styles from './gallery.module.css'
import { SCREENS } from './screens'

/** A file of this folder shows one column: its default export lists what stands in it. */
export type Section = { title: string; content: ReactNode }

/**
 * Loaded eagerly, so the modules are there before the columns are built. This file is excluded, as
 * it would otherwise import itself.
 */
const files = import.meta.glob<{ default: Section[] }>(['./*.tsx', '!./main.tsx'], { eager: true })

async function loadTexts() {
  const { data } = await (await fetch('/localSettings/vtranslate.json')).json()
  for (const language of Object.keys(data)) i18n.setTexts(language, data[language])
}
// Rendering does not wait for the texts, and a failed load is only logged.
loadTexts().catch(console.error)

// The address keeps the look, so that a reload and a picture of each look are one step.
const asked = new URLSearchParams(location.search)
/** The name of one file, to see it without the others. */
const only = asked.get('only')
/**
 * Cuts the path down to the bare name: './forms.tsx' becomes 'forms'. An unknown name in the
 * address leaves no column.
 */
const columns = Object.entries(files)
  .map(([file, { default: sections }]) => ({ name: file.slice('./'.length, -'.tsx'.length), sections }))
  .filter(({ name }) => !only || name === only)

function Gallery() {
  // Presence alone counts, so even dark=0 turns it on.
  const [dark, setDark] = useState(asked.has('dark'))
  // An unknown theme falls back to the first preset.
  const [theme, setTheme] = useState(PRESET_THEMES.find(name => name === asked.get('theme')) ?? PRESET_THEMES[0])
  const [language, setLanguage] = useState(asked.get('lang') ?? Language.En)
  // Text that is no number gives NaN, which falls back to 16, as does 0.
  const [size, setSize] = useState(Number(asked.get('size')) || 16)

  useEffect(() => {
    applyTheme(buildAllPalettes(dark, THEME_COLORS[theme]), dark)
    document.documentElement.style.fontSize = `${size}px`
    document.documentElement.dir = language === Language.Ar ? 'rtl' : 'ltr'
    i18n.changeLanguage(language)
    const query = `theme=${theme}&size=${size}&lang=${language}${dark ? '&dark' : ''}${only ? `&only=${only}` : ''}`
    // Replaces the current entry, so trying out looks adds no steps to the browser history. The
    // query is written from scratch, and parameters it does not list are dropped.
    history.replaceState(null, '', `${location.pathname}?${query}`)
  }, [dark, theme, size, language])

  return (
    <>
      <header className={styles.bar}>
        <Button theme={ButtonTheme.Secondary} pressed={dark} active={dark} onClick={() => setDark(!dark)}>
          Dark mode
        </Button>
        {PRESET_THEMES.map(name => (
          <SquareButton
            key={name}
            color={THEME_COLORS[name]}
            selected={name === theme}
            label={name}
            onClick={() => setTheme(name)}
          />
        ))}
        {Object.values(TEXT_SIZES).map(({ size: pixels }) => (
          <button key={pixels} type="button" aria-pressed={pixels === size} onClick={() => setSize(pixels)}>
            {pixels}
          </button>
        ))}
        {Object.values(Language).map(name => (
          <button key={name} type="button" aria-pressed={name === language} onClick={() => setLanguage(name)}>
            {name}
          </button>
        ))}
      </header>
      <main className={styles.sheet}>
        {columns.map(({ name, sections }) => (
          <div key={name}>
            {sections.map(({ title, content }) => (
              <section key={title} className={styles.section}>
                <h2>{title}</h2>
                {content}
              </section>
            ))}
          </div>
        ))}
      </main>
    </>
  )
}

const root = document.getElementById('root')
if (root) createRoot(root).render(SCREENS[asked.get('screen') ?? ''] ?? <Gallery />)
