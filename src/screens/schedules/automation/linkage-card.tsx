/*
 * Shows one linkage as a card: trigger, repeat rule, time range and action as text, with a switch
 * at the end. The card is passed isOn={false} and NotRunYet whatever linkage.enabled says; only
 * the switch shows that value. Presses go out through actions with the linkage's id, and nothing
 * is stored here.
 */
import { BellRingingIcon } from 'phosphor-react-native/src/icons/BellRinging'
import { useTx } from '../../../i18n'
import type { Linkage } from '../../../state/garden'
import { actionText, allDay, timeRangeText, triggerText } from '../linkages/linkage-texts'
import { everyDay, formatRepeatRule } from '../model'
import { AutomationCard } from './automation-card'
import { NotRunYet } from './automation-notices'
import { AutomationSwitch } from './automation-switch'
import type { AutomationActions } from './use-automation-actions'

export function LinkageCard({ linkage, actions }: { linkage: Linkage; actions: AutomationActions }) {
  const t = useTx()
  // The defaults fill in only what is undefined: a linkage without either field reads as every
  // day, all day.
  const { id, name, enabled, repeatRule = everyDay(), activeTimeRange = allDay } = linkage
  return (
    <AutomationCard
      icon={BellRingingIcon}
      title={name}
      detail={t('automation.whenTrigger', { trigger: triggerText(linkage) })}
      isOn={false}
      status={<NotRunYet />}
      actions={[
        `${formatRepeatRule(repeatRule)} · ${timeRangeText(activeTimeRange)}`,
        t('automation.thenAction', { action: actionText(linkage) }),
      ]}
      holdsControls
      end={
        <AutomationSwitch
          name={name}
          isOn={enabled}
          runs={false}
          onChange={(value) => actions.switchLinkage(id, value)}
        />
      }
      onPress={() => actions.openLinkage(id)}
    />
  )
}
