import { cleanup, render, screen } from '@testing-library/react'
import { OWN_LINK } from 'src/stores/links/link-fields'
import type { RootStore } from 'src/stores/root-store'
import { afterEach, expect, it } from 'vitest'
import { RootContext } from '../../contexts'
import { UrlParserErrorsModal } from './UrlParserErrorsModal'

afterEach(cleanup)

/**
 * Its `forms.errors.` prefix is what makes the dialog count it as a fault of the link.
 */
const NO_TALK = 'forms.errors.protocol_one_must_true'

it.each([
  ['one’s own link works: nobody is told to ask for a new one', [OWN_LINK], OWN_LINK],
  ['a link that allows nothing doesn’t', [NO_TALK], 'headers.content.link_invalid'],
  ['nor does one’s own that allows nothing', [NO_TALK, OWN_LINK], 'headers.content.link_invalid'],
  ['one that nobody could ask about may be good', ['flash.errors.no_connection'], 'flash.errors.no_connection'],
])('%s', (_, messages, name) => {
  const cMergedValidateErrors = messages.map(message => ({ error: { message } }))
  const root = { oUrlParserManagerStore: { cMergedValidateErrors, finish: () => undefined } }
  render(
    <RootContext value={root as unknown as RootStore}>
      <UrlParserErrorsModal />
    </RootContext>,
  )
  const dialog = screen.getByRole('dialog', { name })
  // Each message has to be shown, also one's own link beside a real fault.
  for (const message of messages) expect(dialog.textContent).toContain(message)
})
