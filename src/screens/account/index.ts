// What other areas use of this one.

export { isEmailAddress } from './auth-rules'
