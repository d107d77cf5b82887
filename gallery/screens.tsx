/*
 * Names the start screens in one map and makes the gallery's links from its keys, so a screen
 * added to the map gets its link too.
 */
import type { ReactNode } from 'react'
import { BrowserDuplicatedInstance } from 'src/components/start-screens/BrowserDuplicatedInstance'
import { BrowserNotSupported } from 'src/components/start-screens/BrowserNotSupported'
import { ForwardedToMainTab } from 'src/components/start-screens/ForwardedToMainTab'
import type { Section } from './main'

/** Pages that take the app's place, shown alone at `?screen=NAME`. */
export const SCREENS: Record<string, ReactNode> = {
  unsupported: <BrowserNotSupported onContinue={async () => history.back()} />,
  duplicated: <BrowserDuplicatedInstance />,
  forwarded: <ForwardedToMainTab />,
}

/**
 * The key goes into the address as it is: "duplicated" becomes "?screen=duplicated".
 */
const links = Object.keys(SCREENS).map(name => (
  <p key={name}>
    <a href={`?screen=${name}`}>{name}</a>
  </p>
))

export default [{ title: 'Pages in the app’s place', content: links }] satisfies Section[]
