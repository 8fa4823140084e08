/**
 * Describes a user's account and checks new passwords, whose length is counted in UTF-16 units and
 * whose letter must be from A to Z.
 */
export type AccountType = 'consumer' | 'installer'

export type AccountProfile = {
  id: string
  accountType: AccountType
  displayName: string | null
  avatarUrl: string | null
  email: string | null
  phone: string | null
  createdAt: string
  updatedAt: string
}

/** What every new password has to be. */
export const validNewPassword = (password: string) =>
  password.length >= 8 && /[A-Za-z]/.test(password) && /[0-9]/.test(password)
