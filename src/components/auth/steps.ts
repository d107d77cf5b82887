/** What a sign-in may lead to; fetched as one part (late-steps.ts). */
export { VerificationCodeForm } from '../forms/VerificationCodeForm'
export { Captcha } from './Captcha'
export { SignUpConfirm } from './SignUpConfirm'
export { Support } from './Support'
