import type { Page } from 'playwright-core'

/**
 * How browser tests reach what lies behind the page: to bring about what no person does, and to read what none sees.
 * Each function runs in the page, where `root` is the app's state.
 */

/** Signs somebody in as the form does once its captcha is solved. */
export async function signIn(page: Page, username: string, password: string, captchaToken: string) {
  await page.waitForFunction(() => globalThis.root?.oAuthStore)
  await page.evaluate(
    async ([username, password, captchaToken]) => {
      const { loginStore } = root!.oAuthStore!
      loginStore._anonRlStore.setRlToken(captchaToken)
      await loginStore.loginUser(username, password)
    },
    [username, password, captchaToken] as const,
  )
}
