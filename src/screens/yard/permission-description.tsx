/*
 * Lists what a role allows and refuses, and offers the choice between the two roles that can be
 * given. permissionsOf turns the role into message keys, and PermissionDescription draws each key
 * as a line, marked by whether it is in refusals.
 */
import { CheckIcon } from 'phosphor-react-native/src/icons/Check'
import { XIcon } from 'phosphor-react-native/src/icons/X'
import { StyleSheet, View } from 'react-native'
import type { YardRole } from '../../domain'
import { type MessageKey, useTx } from '../../i18n'
import { ChoiceChips, darkColors, Text } from '../../ui'

type PermissionDescriptionProps = { role: YardRole; installer?: boolean }

/** What somebody in this role may do, and what not. */
export function PermissionDescription({ role, installer = false }: PermissionDescriptionProps) {
  const t = useTx()
  return (
    <View style={styles.lines}>
      {permissionsOf(role, installer).map((key) => {
        const isRefused = refusals.has(key)
        const Mark = isRefused ? XIcon : CheckIcon
        // All of a guest's lines are muted, even those with a check mark; for the other roles only
        // refusals are.
        const color = isRefused || role === 'guest' ? darkColors.muted : darkColors.amberText
        return (
          <View key={key} style={styles.line}>
            <View style={styles.mark}>
              <Mark size={16} weight="bold" color={color} />
            </View>
            <Text color="text" style={styles.text}>
              {t(key)}
            </Text>
          </View>
        )
      })}
    </View>
  )
}

/**
 * A new key that words a refusal has to be added here too, or its line gets a check mark.
 */
const refusals = new Set<MessageKey>(['yards.cannotControl', 'yards.cannotManageMembers'])

/**
 * A user who is an installer gets 3 + 1 + 1 = 5 lines, any other user 4. For guests and owners
 * isInstaller changes nothing.
 */
function permissionsOf(role: YardRole, isInstaller: boolean): MessageKey[] {
  if (role === 'guest') return ['yards.viewDevices', 'yards.viewScenes', 'yards.cannotControl']
  const shared: MessageKey[] = ['yards.controlAll', 'yards.createScenes', 'yards.manageAreasDevices']
  if (role === 'owner') return [...shared, 'yards.addRemoveMembers', 'yards.transfer']
  return [...shared, ...(isInstaller ? ['members.installHint' as const] : []), 'yards.cannotManageMembers']
}

/** Nobody is made the owner here. */
export type GivenRole = Exclude<YardRole, 'owner'>

type RoleChoiceProps = { role: GivenRole; disabled?: boolean; onChange: (role: GivenRole) => void }

/**
 * The chips work with labels, so the pressed label is translated back into a role. This needs
 * different texts for the two roles: with equal ones, each press would give user.
 */
export function RoleChoice({ role, disabled, onChange }: RoleChoiceProps) {
  const t = useTx()
  const user = t('roles.user')
  const guest = t('roles.guest')
  return (
    <ChoiceChips
      options={[user, guest]}
      value={role === 'user' ? user : guest}
      disabled={disabled}
      onChange={(label) => onChange(label === user ? 'user' : 'guest')}
    />
  )
}

const styles = StyleSheet.create({
  lines: { gap: 8, paddingTop: 2 },
  line: { flexDirection: 'row', gap: 10 },
  mark: { height: 20, justifyContent: 'center' },
  text: { flex: 1 },
})
