/*
 * Shows a row for each entry of automationKinds, in the table's order, and reports the chosen
 * kind. The text that explains an empty list serves as the subtitle here.
 */
import { useTx } from '../../../i18n'
import { BottomSheet, GlassCard, Row } from '../../../ui'
import { automationKinds } from './automation-kinds'
import type { AutomationKind } from './shown-automations'

type CreateSheetProps = { isOpen: boolean; onClose: () => void; onChoose: (kind: AutomationKind) => void }

/** Asks what sets the new automation off. */
export function CreateSheet({ isOpen, onClose, onChoose }: CreateSheetProps) {
  const t = useTx()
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
              // Closed before the choice is passed on, as that may lead to another screen, and the
              // sheet mustn't still be open on the way back.
              onClose()
              onChoose(kind)
            }}
          />
        ))}
      </GlassCard>
    </BottomSheet>
  )
}
