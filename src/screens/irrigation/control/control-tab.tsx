import { StyleSheet, View } from 'react-native'
import { useShallow } from 'zustand/react/shallow'
import { useTx } from '../../../i18n'
import { Section, ViewOnlyNotice } from '../../../ui'
import { OfflineNotice, useTidroDevice } from '../device'
import { InlineNotice, MiniButton, Pane } from '../kit'
import { anyZoneIsOpen, selectableControlSites } from '../rules'
import { ZoneControlCard } from './zone-control-card'

/** Watering by hand. */
export function ControlTab() {
  const t = useTx()
  const canEdit = useTidroDevice((device) => device.canEdit)
  const channelCount = useTidroDevice((device) => device.capabilities.channelCount)
  const siteNumbers = useTidroDevice(
    useShallow((device) => device.sites.filter((site) => !site.disabled).map((site) => site.number)),
  )

  return (
    <Pane>
      {!canEdit && <ViewOnlyNotice />}
      <OfflineNotice body={t('tidro.connectFirstSync')} />
      <Section title={t('tidro.control.manualTitle', { count: channelCount })} action={<SelectionButtons />}>
        {siteNumbers.map((siteNumber) => (
          <ZoneControlCard key={siteNumber} siteNumber={siteNumber} />
        ))}
        {siteNumbers.length === 0 && (
          <InlineNotice
            kind="warning"
            title={t('tidro.control.noZonesTitle')}
            body={t('tidro.control.noZonesBody')}
          />
        )}
      </Section>
    </Pane>
  )
}

function SelectionButtons() {
  const t = useTx()
  const hasSeveral = useTidroDevice((device) => device.capabilities.channelCount > 1)
  const selectable = useTidroDevice(
    useShallow((device) =>
      selectableControlSites(device.sites, device.snapshot?.settings ?? null).map(({ number }) => number),
    ),
  )
  const selectedCount = useTidroDevice((device) => device.selectedZones.size)
  const select = useTidroDevice((device) => device.onSelectionChange)
  // As with the zones' own boxes.
  const isFrozen = useTidroDevice(
    ({ connected, canEdit, snapshot }) => !connected || !canEdit || anyZoneIsOpen(snapshot),
  )
  if (!hasSeveral || selectable.length === 0) return null

  return (
    <View style={styles.buttons}>
      <MiniButton
        label={t('tidro.control.selectAll')}
        active={selectedCount > 0 && selectedCount === selectable.length}
        disabled={isFrozen}
        onPress={() => select(new Set(selectable))}
      />
      <MiniButton label={t('common.cancel')} disabled={isFrozen} onPress={() => select(new Set())} />
    </View>
  )
}

const styles = StyleSheet.create({ buttons: { flexDirection: 'row', flexWrap: 'wrap', gap: 8 } })
