import { CorvaneError, type MemberDirectoryMatch } from '../../cloud'
import { useGarden } from '../../state/garden'

/** Finds the account that is registered with an address; null when there is none. */
export function useAccountLookup() {
  const findMemberByEmail = useGarden((garden) => garden.findMemberByEmail)
  return (email: string): Promise<MemberDirectoryMatch | null> =>
    findMemberByEmail(email).catch((error) => {
      if (error instanceof CorvaneError && error.code === 'not_found') return null
      throw error
    })
}
