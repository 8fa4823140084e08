import { useTx } from '../../../i18n'
import { BottomSheet, GlassCard, Row } from '../../../ui'
import { useAppNavigation } from '../../navigation'
import { automationKinds, createAutomation } from './automation-kinds'
import type { AutomationKind } from './shown-automations'

type CreateSheetProps = { isOpen: boolean; onClose: () => void; onChoose: (kind: AutomationKind) => void }

/** Asks what sets the new automation off, and opens its editor. */
export function CreateSheet({ isOpen, onClose, onChoose }: CreateSheetProps) {
  const t = useTx()
  const navigation = useAppNavigation()
  return (
    <BottomSheet visible={isOpen} scrollable title={t('automation.chooseCreateType')} onClose={onClose}>
      <GlassCard flat>
        {automationKinds.map(({ kind, icon, label, emptyBody }) => (
          <Row
            key={kind}
            icon={icon}
            title={t(label)}
            subtitle={t(emptyBody)}
            onPress={() => {
              onClose()
              onChoose(kind)
              createAutomation(navigation, kind)
            }}
          />
        ))}
      </GlassCard>
    </BottomSheet>
  )
}
