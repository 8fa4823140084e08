/*
 * Holds one account deletion for the whole component tree and ties it to the account store, the
 * cloud client, the phone's storage and the stores that must forget an account. It starts with the
 * provider and stops with it.
 */
import { createContext, createElement, type ReactNode, useContext, useEffect, useState } from 'react'
import { getCorvaneClient } from '../../cloud'
import { keyValueStorage } from '../../platform/key-value'
import { useCorvaneStore } from '../account'
import { useDevicesStore } from '../devices'
import { homePlaces } from '../home-places'
import { keptEffects } from '../kept-effects'
import { type AccountDeletion, createAccountDeletion } from './account-deletion'

const AccountDeletionContext = createContext<AccountDeletion | null>(null)

export function AccountDeletionProvider({ children }: { children?: ReactNode }) {
  const account = useCorvaneStore()
  const devices = useDevicesStore()
  const [deletion] = useState(() =>
    createAccountDeletion({
      account,
      cloud: getCorvaneClient,
      async forgetAccount(accountId) {
        // One after another: if a step fails, the deletion's note stays, and a later settling runs
        // them all again.
        await homePlaces.forgetAccount(accountId)
        await keptEffects.forgetAccount(accountId)
        await devices.getState().forgetAccount(accountId)
      },
      storage: keyValueStorage,
    }),
  )
  // `start` returns its unsubscribe function, which the effect hands on as cleanup.
  useEffect(() => deletion.start(), [deletion])
  return createElement(AccountDeletionContext, { value: deletion }, children)
}

export function useAccountDeletion(): AccountDeletion {
  const deletion = useContext(AccountDeletionContext)
  if (!deletion) throw new Error('useAccountDeletion 必须在 AccountDeletionProvider 中使用')
  return deletion
}
