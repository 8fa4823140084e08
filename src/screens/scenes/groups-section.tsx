/*
 * Lists the light groups of the active garden: those of the app, of strips and of controllers, in
 * this order. The groups come from three stores, while `refresh` only tells how the last read
 * ended and offers another. Their count and that outcome together decide between rows,
 * placeholder, empty message and failure notice. The switch handlers are made here once and passed
 * to the strip and controller rows; an app group's row gets its own.
 */
import { SquaresFourIcon } from 'phosphor-react-native/src/icons/SquaresFour'
import { useTx } from '../../i18n'
import { SHOW_UNIFIED_GROUPS } from '../../platform/build-flags'
import { useCorvane } from '../../state/account'
import { useControllers } from '../../state/controllers'
import { stripGroupsOf, useDevices } from '../../state/devices'
import { useMayControl } from '../../state/garden'
import { useUnifiedGroups } from '../../state/unified-groups'
import { Message, Notice, Placeholder, PrimaryButton, Section, Text, TextLink } from '../../ui'
import { AppGroupRow } from './app-group-row'
import { GroupExecutionUpdates } from './execution-updates'
import { ControllerGroupRow, StripGroupRow } from './group-rows'
import type { useGroupsRefresh } from './use-groups-refresh'
import { useLampGroupSwitch } from './use-lamp-group-switch'
import { useLightSwitches } from './use-light-switches'

/**
 * An `outcome` of null means that no read has ended yet; otherwise it is 'read' or 'failed'.
 */
type GroupsSectionProps = { refresh: ReturnType<typeof useGroupsRefresh>; onCreate: () => void }

export function GroupsSection({ refresh: { outcome, pull }, onCreate }: GroupsSectionProps) {
  const t = useTx()
  const mayControl = useMayControl()
  const accountId = useCorvane((account) => account.accountId)
  const activeYard = useCorvane((account) => account.activeYard)
  const appGroups = useUnifiedGroups(({ groups }) => groups)
  const lightGroups = useDevices((hub) => hub.lightGroups)
  const controllers = useControllers(({ devices }) => devices)
  const switchLamps = useLampGroupSwitch()
  const lights = useLightSwitches()

  // The hub's light groups are narrowed down by account and garden before they are counted or
  // shown.
  const stripGroups = stripGroupsOf({ accountId, activeYard }, lightGroups)
  // Each group is paired with its controller, as the row needs both. The key below joins the two
  // ids, so equal group ids on different controllers don't clash.
  const controllerGroups = controllers.flatMap((controller) =>
    controller.groups.map((group) => ({ controller, group })),
  )
  const count = appGroups.length + stripGroups.length + controllerGroups.length
  // A zero is only told after a successful read. Before that, or after a failure, an empty list
  // may just mean that nothing has arrived, so the title goes without a number.
  const isCounted = count > 0 || outcome === 'read'

  // With no groups, a null outcome gives the placeholder, 'read' the empty message and 'failed'
  // the notice alone. Groups that are already there stay listed beneath the notice when a later
  // read fails.
  return (
    <Section
      title={isCounted ? t('sceneHub.groupCount', { count }) : t('sceneHub.groups')}
      action={<Text kind="detail">{t('sceneHub.favoriteHint')}</Text>}
    >
      <GroupExecutionUpdates />
      {outcome === 'failed' && (
        <Notice title={t('sceneHub.loadFailed')}>
          <TextLink label={t('common.retry')} onPress={pull} />
        </Notice>
      )}
      {SHOW_UNIFIED_GROUPS && appGroups.map((group) => <AppGroupRow key={group.id} group={group} />)}
      {stripGroups.map((group) => (
        <StripGroupRow key={group.id} group={group} lights={lights} />
      ))}
      {controllerGroups.map(({ controller, group }) => (
        <ControllerGroupRow
          key={`${controller.id}:${group.id}`}
          controller={controller}
          group={group}
          onSwitch={switchLamps}
        />
      ))}
      {count === 0 && outcome === null && <Placeholder count={2} label={t('sceneHub.loading')} />}
      {count === 0 && outcome === 'read' && (
        <Message icon={SquaresFourIcon} title={t('sceneHub.empty')} body={t('sceneHub.emptyHint')}>
          {mayControl && <PrimaryButton label={t('sceneHub.createGroup')} onPress={onCreate} />}
        </Message>
      )}
    </Section>
  )
}
