/** What a sign-in may lead to; fetched as one part (late-steps.ts). */
export { Captcha } from './Captcha'
export { Support } from './Support'
export { TwoFactorCode } from './TwoFactorCode'
export { UnlockAccount } from './UnlockAccount'
