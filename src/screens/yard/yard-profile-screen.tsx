/*
 * Shows a garden's code and lets those who may control it edit its name, address and time zone.
 * The inputs write into one shared form through change(), and the save bar beneath reads that same
 * form, so what is missing and what is sent can't drift apart. Everyone else sees the same fields
 * locked, with a notice.
 */
import { useState } from 'react'
import { StyleSheet, View } from 'react-native'
import { useTx } from '../../i18n'
import { useMayControl } from '../../state/garden'
import { CardSection, Field, Screen, ScreenHeader, stillMissing, Text, ViewOnlyNotice } from '../../ui'
import type { ScreenProps } from '../navigation'
import { inAnyRole, perGarden } from '../per-garden'
import { SaveSharedFields } from '../save-shared-fields'
import { TimeZoneField } from './time-zone-field'
import { getDeviceTimezone } from './time-zones'
import { useYardProfile } from './use-yard-profile'

/**
 * Open to any role, so the component itself has to lock the inputs and pass the right to change on
 * to the save bar.
 */
export const YardProfileScreen = perGarden(YardProfile, inAnyRole)

function YardProfile({ navigation: { goBack } }: ScreenProps<'YardProfile'>) {
  const t = useTx()
  const mayControl = useMayControl()
  const { yard, fields, isSaving, save } = useYardProfile(goBack)
  // A call to change() names just the field that was edited, such as { name }.
  const { form, change } = fields
  // Passed as a function, it runs once when the screen mounts, so the phone's zone stays the same
  // across renders.
  const [phoneZone] = useState(getDeviceTimezone)

  // Name and address count as missing if only spaces are left, both in the hints under the fields
  // and in what the save bar lacks; change these conditions together. The address is required
  // here, although a request can carry null for it. While saving, the time zone is locked, but the
  // two text fields stay editable.
  return (
    <>
      <ScreenHeader
        title={t('yards.profile')}
        subtitle={t(mayControl ? 'yards.modifySave' : 'yards.guestView')}
        onBack={goBack}
      />
      <Screen contentStyle={styles.content}>
        <CardSection title={t('yards.code')} isPadded>
          <Text kind="title" selectable style={styles.figures}>
            {yard.yardCode}
          </Text>
          <Text>{t('yards.codeHelp')}</Text>
        </CardSection>
        <CardSection title={t('yards.basicProfile')} isPadded>
          <View style={styles.field}>
            <Field
              label={t('yards.name')}
              maxLength={100}
              value={form.name}
              onChangeText={(name) => change({ name })}
              editable={mayControl}
            />
            {mayControl && !form.name.trim() && <Text kind="detail">{t('yards.neededToSave')}</Text>}
          </View>
          <View style={styles.field}>
            <Field
              label={t('yards.address')}
              placeholder={mayControl ? t('yards.addressPlaceholder') : '—'}
              autoComplete="street-address"
              value={form.address}
              onChangeText={(address) => change({ address })}
              editable={mayControl}
            />
            {mayControl && !form.address.trim() && <Text kind="detail">{t('yards.neededToSave')}</Text>}
          </View>
          <TimeZoneField
            value={form.timeZone}
            phoneZone={phoneZone}
            savedZone={yard.timezone}
            phoneNote={t('timezones.phoneCurrent')}
            hint={t('yards.timezoneHint')}
            isLocked={!mayControl || isSaving}
            onChange={(timeZone) => change({ timeZone })}
          />
        </CardSection>
        {!mayControl && <ViewOnlyNotice title={t('yards.guestProfileOnly')} />}
      </Screen>
      <SaveSharedFields
        fields={fields}
        lack={stillMissing(!form.name.trim() && t('yards.name'), !form.address.trim() && t('yards.address'))}
        mayChange={mayControl}
        label="yards.saveProfile"
        isSaving={isSaving}
        onSave={save}
      />
    </>
  )
}

const styles = StyleSheet.create({
  content: { gap: 24, paddingTop: 12 },
  field: { gap: 8 },
  figures: { fontVariant: ['tabular-nums'] },
})
