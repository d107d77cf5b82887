import { useEffect, useState } from 'react'
import { FIRST_GLYPHS } from './first-glyphs'
import type { GLYPHS } from './glyphs'

type Glyphs = typeof FIRST_GLYPHS & typeof GLYPHS
export type IconName = keyof Glyphs

let glyphs: Partial<Glyphs> = FIRST_GLYPHS

/** All that only a signed-in window shows. */
export async function loadGlyphs() {
  if (glyphs === FIRST_GLYPHS) glyphs = { ...FIRST_GLYPHS, ...(await import('./glyphs')).GLYPHS }
}

export const getGlyph = (name: IconName): string | undefined => glyphs[name]

/** Asks for the drawing that isn't there yet; what holds it keeps its place. */
export function LateGlyph({ name }: { name: IconName }) {
  const [glyph, setGlyph] = useState('')
  useEffect(() => {
    loadGlyphs().then(
      () => setGlyph(getGlyph(name) ?? ''),
      () => undefined, // the control has its name
    )
  }, [name])
  return <path d={glyph} />
}
