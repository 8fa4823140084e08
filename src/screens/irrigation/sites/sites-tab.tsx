/*
 * Lists the controller's sites as cards, under a switch that brings in the disabled ones. The tab
 * and its switch take no props: both select what they need with `useTidroDevice`. The switch hands
 * its new value to the device's `onShowDisabledChange`, and the list is filtered by the device's
 * `showDisabledSites`.
 */
import { StyleSheet, View } from 'react-native'
import { useTx } from '../../../i18n'
import { GardenSwitch, Section, Text, ViewOnlyNotice } from '../../../ui'
import { OfflineNotice, useTidroDevice } from '../device'
import { InlineNotice, Pane } from '../kit'
import { tellsProgram } from '../rules'
import { SiteCard } from './site-card'

/** What each valve waters, and when it will do so next. */
export function SitesTab() {
  const t = useTx()
  const sites = useTidroDevice((device) => device.sites)
  const count = useTidroDevice((device) => device.capabilities.channelCount)
  const canEdit = useTidroDevice((device) => device.canEdit)
  const showDisabled = useTidroDevice((device) => device.showDisabledSites)
  // Needs both: at least one confirmed program, and a controller for which `tellsProgram` is
  // false. Without any confirmed program the notice stays away.
  const isWrittenHere = useTidroDevice(
    ({ capabilities, snapshot, confirmedPrograms }) =>
      confirmedPrograms.length > 0 && !tellsProgram(capabilities, snapshot),
  )
  // If every site is disabled and the switch is off, this is empty while `sites` isn't, and the
  // warning below takes the place of the cards. With no sites at all, neither appears.
  const visible = sites.filter((site) => showDisabled || !site.disabled)

  return (
    <Pane>
      {isWrittenHere && (
        <InlineNotice title={t('tidro.sites.writtenHereTitle')} body={t('tidro.sites.writtenHereBody')} />
      )}
      <Section title={t('tidro.sites.configTitle', { count })} action={<ShowDisabledSwitch />}>
        {visible.map((site) => (
          <SiteCard key={site.number} site={site} />
        ))}
        {sites.length > 0 && visible.length === 0 && (
          <InlineNotice
            kind="warning"
            title={t('tidro.sites.hiddenTitle')}
            body={t('tidro.sites.hiddenBody')}
          />
        )}
      </Section>
      {!canEdit && <ViewOnlyNotice />}
      <OfflineNotice body={t('tidro.sites.offlineBody')} />
    </Pane>
  )
}

/**
 * The visible label is hidden from screen readers because the switch carries the same text itself;
 * otherwise it would be read twice.
 */
function ShowDisabledSwitch() {
  const t = useTx()
  const showDisabled = useTidroDevice((device) => device.showDisabledSites)
  const onChange = useTidroDevice((device) => device.onShowDisabledChange)
  return (
    <View style={styles.switch}>
      <Text kind="label" aria-hidden>
        {t('tidro.sites.showDisabled')}
      </Text>
      <GardenSwitch
        scale={0.8}
        aria-label={t('tidro.sites.showDisabled')}
        value={showDisabled}
        onValueChange={onChange}
      />
    </View>
  )
}

const styles = StyleSheet.create({
  // As high as the buttons of the other tabs, so that no card moves when the tab does.
  switch: { flexDirection: 'row', alignItems: 'center', gap: 8, minHeight: 32 },
})
