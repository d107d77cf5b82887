/** What the sign-in panel shows. */
export enum AuthMode {
  Login = 'Login',
  Register = 'Register',
  Support = 'Support',
  Confirm = 'Confirm',
}
