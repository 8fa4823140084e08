/*
 * Shows the active garden with its settings, devices and members, and asks before it is deleted or
 * its handover revoked. The outer screen holds which sheet is open and what it is about; the inner
 * one reads the garden and reports presses through callbacks. A press on delete or revoke thus
 * goes up with its subject, and the sheet gets that subject as props. A garden under handover
 * protection can't reach the delete sheet from here, and its delivery row is hidden.
 */
import { CrownIcon } from 'phosphor-react-native/src/icons/Crown'
import { LampPendantIcon } from 'phosphor-react-native/src/icons/LampPendant'
import { ShieldCheckIcon } from 'phosphor-react-native/src/icons/ShieldCheck'
import { SquaresFourIcon } from 'phosphor-react-native/src/icons/SquaresFour'
import { SwapIcon } from 'phosphor-react-native/src/icons/Swap'
import { TrashIcon } from 'phosphor-react-native/src/icons/Trash'
import { TreeIcon } from 'phosphor-react-native/src/icons/Tree'
import { UsersIcon } from 'phosphor-react-native/src/icons/Users'
import { useState } from 'react'
import { StyleSheet } from 'react-native'
import type { OwnershipHandover } from '../../cloud'
import { useTx } from '../../i18n'
import { useCorvane } from '../../state/account'
import { useGarden, useMayControl } from '../../state/garden'
import { useToast } from '../../state/toast'
import {
  CardSection,
  IconButton,
  Notice,
  Row,
  Screen,
  ScreenHeader,
  SmallButton,
  ViewOnlyNotice,
} from '../../ui'
import { useFreshGarden } from '../fresh-garden'
import { useHasIrrigation } from '../irrigation-goes-on'
import { type ScreenProps, useAppNavigation } from '../navigation'
import { useNow } from '../use-now'
import { countBoxes } from './garden-devices'
import { protectionHours } from './handover'
import { NoYard } from './no-yard'
import { useAreAreasKnown } from './use-are-areas-known'
import { useGardenDevices } from './use-garden-devices'
import { YardOverview } from './yard-overview'
import { DeleteYardSheet, RevokeHandoverSheet } from './yard-sheets'

/**
 * What a sheet is about. The id is the garden's for a deletion, but the handover's for a
 * revocation.
 */
type Subject = { id: string; name: string; hasIrrigation: boolean }

/**
 * Fills the props before anything was asked, and supplies hasIrrigation for a revocation, which
 * has no such value of its own.
 */
const nothing: Subject = { id: '', name: '', hasIrrigation: false }

/**
 * Keeps both sheets beside the garden's content rather than within it, so they stay mounted when
 * the last garden goes and NoYard takes its place.
 */
export function YardManagementScreen({ navigation }: ScreenProps<'YardManagement'>) {
  const hasYards = useGarden(({ yards }) => yards.length > 0)
  const [openSheet, setOpenSheet] = useState<'delete' | 'revoke' | null>(null)
  // Kept apart from openSheet: closing resets only the sheet's name, so a sheet that is being
  // closed still has its subject's id and name.
  const [subject, setSubject] = useState(nothing)
  const close = () => setOpenSheet(null)
  useFreshGarden()

  // Both updates come from one press and are rendered together, so the sheet opens with the new
  // subject and not with the previous one.
  function ask(sheet: 'delete' | 'revoke', about: Subject) {
    setSubject(about)
    setOpenSheet(sheet)
  }

  return (
    <>
      {hasYards ? (
        <Yard
          onDelete={(yard) => ask('delete', yard)}
          onRevoke={({ id, yardNameSnapshot }) => ask('revoke', { ...nothing, id, name: yardNameSnapshot })}
        />
      ) : (
        <NoYard />
      )}
      <DeleteYardSheet
        {...subject}
        visible={openSheet === 'delete'}
        onClose={close}
        onDeleted={navigation.popToTop}
      />
      <RevokeHandoverSheet {...subject} visible={openSheet === 'revoke'} onClose={close} />
    </>
  )
}

/**
 * onRevoke passes the whole handover, since the screen needs its id and the garden's name as
 * recorded in it.
 */
type YardProps = { onDelete: (yard: Subject) => void; onRevoke: (handover: OwnershipHandover) => void }

/**
 * Reads the active garden, so it may only be rendered while there are gardens; the screen above
 * sees to that. The role decides on the rows for delivery and deletion, and the missing right to
 * control adds the view-only notice.
 */
function Yard({ onDelete, onRevoke }: YardProps) {
  const t = useTx()
  const navigation = useAppNavigation()
  const notify = useToast((toasts) => toasts.notify)
  const yard = useGarden((garden) => garden.activeYard)
  const hasSeveral = useGarden(({ yards }) => yards.length > 1)
  const mayControl = useMayControl()
  const isInstaller = useGarden((garden) => garden.accountType === 'installer')
  const hasIrrigation = useHasIrrigation()
  const devices = useGardenDevices()
  // Until this is true the list of areas means nothing: the subtitle of the areas row stays out
  // instead of showing a count of zero.
  const areAreasKnown = useAreAreasKnown()

  const { id, name, role, yardCode: code, areas, members, handoverProtection: protection } = yard
  // Null stands for unknown and differs from 0, which says that each device has an area. If the
  // areas are known and three devices have the areas null, North and null, this gives 2.
  const unassigned = areAreasKnown && devices ? devices.filter(({ area }) => area === null).length : null
  // Appended to the count of areas. With 2 unassigned it tells that number, with 0 it says that
  // all are assigned. It is false for a garden without devices, where that would be pointless, and
  // while the number is unknown; the row then turns false into an empty string.
  const assignment = unassigned
    ? t('yards.unassignedPending', { count: unassigned })
    : unassigned === 0 && devices?.length !== 0 && t('yards.allAssigned')

  // The row stays pressable under protection, so that a press can explain why nothing is deleted:
  // it gives a toast with the hours and returns before any sheet opens. Otherwise the garden is
  // handed up with its irrigation state at this moment.
  function remove() {
    if (!protection) return onDelete({ id, name, hasIrrigation })
    const hours = protectionHours(protection)
    notify(t('yards.protectedDeleteHours', { hours }), { variant: 'warning' })
  }

  return (
    <>
      <ScreenHeader
        title={t('yards.management')}
        subtitle={`${name} · ${t(`roles.${role}`)}`}
        onBack={navigation.goBack}
        right={
          hasSeveral && (
            <IconButton
              icon={SwapIcon}
              variant="plain"
              diameter={44}
              aria-label={t('yards.switch')}
              onPress={() => navigation.navigate('YardSwitch', { source: 'management' })}
            />
          )
        }
      />
      <Screen contentStyle={styles.content}>
        <YardOverview deviceCount={devices?.length ?? null} unassignedCount={unassigned} />
        {protection && <Protection protection={protection} onRevoke={onRevoke} />}
        <CardSection title={t('yards.config')}>
          <Row
            icon={TreeIcon}
            title={t('yards.profile')}
            subtitle={t('yards.profileSubtitle', { code })}
            onPress={() => navigation.navigate('YardProfile')}
          />
          <Row
            icon={SquaresFourIcon}
            title={t('yards.areasAndDevices')}
            subtitle={
              areAreasKnown ? t('yards.areasCount', { count: areas.length }) + (assignment || '') : undefined
            }
            onPress={() => navigation.navigate('YardAreas')}
          />
        </CardSection>
        <CardSection title={t('yards.hardware')}>
          <Row
            icon={LampPendantIcon}
            title={t('management.title')}
            subtitle={
              devices ? t('yards.physicalCount', { count: countBoxes(devices) }) : t('yards.physicalMeta')
            }
            onPress={() => navigation.navigate('DeviceManagement')}
          />
        </CardSection>
        <CardSection title={t('yards.membersAndRoles')}>
          <Row
            icon={UsersIcon}
            title={t('yards.members')}
            subtitle={t(memberHints[role])}
            // None are known: everybody is a member of their own garden.
            value={members.length > 0 ? t('yards.peopleCount', { count: members.length }) : undefined}
            onPress={() => navigation.navigate('YardMembers')}
          />
          {role === 'owner' && isInstaller && !protection && (
            <Row
              icon={CrownIcon}
              title={t('yards.deliver')}
              subtitle={t('yards.deliverEmail')}
              onPress={() => navigation.navigate('TransferYard')}
            />
          )}
        </CardSection>
        {role === 'owner' && (
          <CardSection title={t('yards.danger')}>
            <Row
              danger
              icon={TrashIcon}
              title={t('yards.deleteYard')}
              subtitle={t('yards.deleteHint')}
              value={protection ? t('protection.active') : undefined}
              onPress={remove}
            />
          </CardSection>
        )}
        {!mayControl && <ViewOnlyNotice title={t('yards.guestReadonly')} />}
      </Screen>
    </>
  )
}

/**
 * One hint for each role, as the row of members looks it up by role without a fallback. A new role
 * needs an entry here; "as const" keeps the values as literal translation keys.
 */
const memberHints = {
  owner: 'yards.addRemoveHint',
  user: 'yards.canOperate',
  guest: 'yards.guestViewShort',
} as const

/**
 * The handover isn't nullable here: the caller renders the notice only if there is one.
 */
type ProtectionProps = {
  protection: OwnershipHandover
  onRevoke: (handover: OwnershipHandover) => void
}

/** Only whoever gave the garden away can take it back. */
function Protection({ protection, onRevoke }: ProtectionProps) {
  const t = useTx()
  // Compares accounts and not roles, because the garden's present owner needn't be the one who
  // handed it over.
  const isRevocable = useCorvane(({ accountId }) => accountId === protection.fromOwnerId)
  // Counted from useNow() while the notice is shown, whereas remove() leaves the time out and
  // counts at the press.
  const hours = protectionHours(protection, useNow())
  return (
    <Notice
      tone="info"
      icon={ShieldCheckIcon}
      title={t('protection.alertTitle')}
      body={t('yards.protectionHoursBody', { hours })}
    >
      {isRevocable && <SmallButton label={t('delivery.revoke')} onPress={() => onRevoke(protection)} />}
    </Notice>
  )
}

const styles = StyleSheet.create({ content: { gap: 24, paddingTop: 12 } })
