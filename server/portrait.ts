/*
 * Draws a head and shoulders as SVG from a few colours and a hair style, and makes it the avatar
 * of an account. The drawing is stored as a file first, then the account's details are pointed at
 * it.
 */
import type { Services } from './services'

export type Portrait = {
  back: string
  skin: string
  hair: string
  coat: string
  style: 'long' | 'short' | 'bun'
}

const HAIR: Record<Portrait['style'], { behind: string; front: string }> = {
  long: {
    behind: 'M68 104q0-58 52-58t52 58v62q0 14-14 14H82q-14 0-14-14z',
    front: 'M78 106q-2-50 42-50t42 50q-8-26-30-32q-30 18-54 32z',
  },
  short: { behind: '', front: 'M76 106q-8-60 46-60q50 0 42 60q-4-22-16-28q-30 4-54-4q-14 8-18 32z' },
  bun: {
    behind: 'M98 40a22 20 0 1 1 44 0a22 20 0 1 1-44 0z',
    front: 'M77 110q-4-58 43-58t43 58q-6-30-43-32q-37 2-43 32z',
  },
}

/** A plain drawn head and shoulders for the accounts that come with the server. */
function drawPortrait({ back, skin, hair, coat, style }: Portrait): string {
  // Later shapes cover earlier ones, so hair comes in two parts: one drawn before the coat and the
  // face, one after them. Short hair has nothing behind, and an empty path draws nothing.
  const { behind, front } = HAIR[style]
  return `<svg xmlns="http://www.w3.org/2000/svg" width="240" height="240" viewBox="0 0 240 240">
<path fill="${back}" d="M0 0h240v240H0z"/>
<path fill="${hair}" d="${behind}"/>
<path fill="${coat}" d="M30 240q4-58 62-66h56q58 8 62 66z"/>
<path fill="${skin}" d="M102 140h36v34q-18 26-36 0z"/>
<path fill="#000" opacity=".12" d="M102 150q18 16 36 0v10q-18 14-36 0z"/>
<path fill="${skin}" d="M80 104q0-46 40-46t40 46q0 50-40 54q-40-4-40-54z"/>
<path fill="${hair}" d="${front}"/>
<path fill="none" stroke="#2b2b2b" stroke-width="4" stroke-linecap="round" d="M104 112v3M136 112v3M109 134q11 9 22 0"/>
</svg>`
}

export function addPortrait({ accounts, files }: Services, accountId: string, portrait: Portrait) {
  // The account must exist already; its uuid also serves as the id of the file.
  const { uuid } = accounts.find(accountId)!
  const content = Buffer.from(drawPortrait(portrait))
  // SVG is not among the types that are recognised by their first bytes, so add would return null
  // for it. The type is stated here instead.
  const { id } = files.addTyped({ id: uuid, accountId, kind: 'avatar', name: '', type: 'image/svg+xml', content })
  accounts.update(accountId, account => (account.details.avatar = id))
}
