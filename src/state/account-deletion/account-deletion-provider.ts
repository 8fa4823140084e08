import { createContext, createElement, type ReactNode, useContext, useEffect, useState } from 'react'
import { getCorvaneClient } from '../../cloud'
import { keyValueStorage } from '../../platform/key-value'
import { useCorvaneStore } from '../account'
import { useDevicesStore } from '../devices'
import { type AccountDeletion, createAccountDeletion } from './account-deletion'

const AccountDeletionContext = createContext<AccountDeletion | null>(null)

export function AccountDeletionProvider({ children }: { children?: ReactNode }) {
  const account = useCorvaneStore()
  const { forgetAccount } = useDevicesStore().getState()
  const [deletion] = useState(() =>
    createAccountDeletion({ account, cloud: getCorvaneClient, forgetAccount, storage: keyValueStorage }),
  )
  useEffect(() => deletion.start(), [deletion])
  return createElement(AccountDeletionContext, { value: deletion }, children)
}

export function useAccountDeletion(): AccountDeletion {
  const deletion = useContext(AccountDeletionContext)
  if (!deletion) throw new Error('useAccountDeletion 必须在 AccountDeletionProvider 中使用')
  return deletion
}
