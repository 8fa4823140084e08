/*
 * Reports the signed-in account's type, whether its email is confirmed, and its installer
 * organisation's id or null.
 */
import type { Operation } from '../call'
import { readFields } from '../fields'

export const accountProcedures: Record<string, Operation> = {
  get_account_capabilities_v1(body, { world, account }) {
    // With an empty shape, any field is refused.
    readFields(body, {})
    const organization = world.organizations.find(({ accountId }) => accountId === account.id)
    return [
      {
        account_type: account.accountType,
        email_verified: account.isConfirmed,
        installer_organization_id: organization?.row.id ?? null,
      },
    ]
  },
}
