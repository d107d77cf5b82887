/** The way to an account; fetched as one part (late-steps.ts). */
export { SignUp } from './SignUp'
export { SignUpConfirm } from './SignUpConfirm'
