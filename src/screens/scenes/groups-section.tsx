import { SquaresFourIcon } from 'phosphor-react-native/src/icons/SquaresFour'
import { StyleSheet, Text } from 'react-native'
import { useTx } from '../../i18n'
import { useCorvane, useMayControl } from '../../state/account'
import { useControllers } from '../../state/controllers'
import { stripGroupsOf, useDevices } from '../../state/devices'
import { useUnifiedGroups } from '../../state/unified-groups'
import { darkColors, Message, Notice, Placeholder, PrimaryButton, Section, TextLink } from '../../ui'
import { useOneAction } from '../one-action'
import { GroupExecutionUpdates } from './execution-updates'
import { AppGroupRow, ControllerGroupRow, StripGroupRow } from './group-rows'
import { type Switching, useGroupSwitches } from './use-group-switches'
import type { useGroupsRefresh } from './use-groups-refresh'

type GroupsSectionProps = { refresh: ReturnType<typeof useGroupsRefresh>; onCreate: () => void }

export function GroupsSection({ refresh: { outcome, pull }, onCreate }: GroupsSectionProps) {
  const t = useTx()
  const canWrite = useMayControl()
  const accountId = useCorvane((account) => account.accountId)
  const activeYard = useCorvane((account) => account.activeYard)
  const appGroups = useUnifiedGroups(({ groups }) => groups)
  const lightGroups = useDevices((hub) => hub.lightGroups)
  const controllers = useControllers(({ devices }) => devices)
  const controllersFailed = useControllers(({ error }) => error !== null)
  const action = useOneAction<Switching>()
  const switches = useGroupSwitches(action)

  const stripGroups = stripGroupsOf({ accountId, activeYard }, lightGroups)
  const controllerGroups = controllers.flatMap((controller) =>
    controller.groups.map((group) => ({ controller, group })),
  )
  const count = appGroups.length + stripGroups.length + controllerGroups.length
  const isCounted = count > 0 || outcome === 'read'

  return (
    <Section
      title={isCounted ? t('sceneHub.groupCount', { count }) : t('sceneHub.groups')}
      action={<Text style={styles.hint}>{t('sceneHub.favoriteHint')}</Text>}
    >
      <GroupExecutionUpdates />
      {(outcome === 'failed' || controllersFailed) && (
        <Notice title={t('sceneHub.loadFailed')}>
          <TextLink label={t('common.retry')} onPress={pull} />
        </Notice>
      )}
      {appGroups.map((group) => (
        <AppGroupRow key={group.id} group={group} action={action} switches={switches} />
      ))}
      {stripGroups.map((group) => (
        <StripGroupRow key={group.id} group={group} action={action} switches={switches} />
      ))}
      {controllerGroups.map(({ controller, group }) => (
        <ControllerGroupRow
          key={`${controller.id}:${group.id}`}
          controller={controller}
          group={group}
          action={action}
          switches={switches}
        />
      ))}
      {count === 0 && outcome === null && <Placeholder count={2} label={t('sceneHub.loading')} />}
      {count === 0 && outcome === 'read' && (
        <Message icon={SquaresFourIcon} title={t('sceneHub.empty')} body={t('sceneHub.emptyHint')}>
          {canWrite && <PrimaryButton label={t('sceneHub.createGroup')} onPress={onCreate} />}
        </Message>
      )}
    </Section>
  )
}

const styles = StyleSheet.create({
  hint: { fontSize: 11, lineHeight: 17, color: darkColors.mutedStrong },
})
