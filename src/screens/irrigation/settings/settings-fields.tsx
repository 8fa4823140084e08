/*
 * Lists the settings of the controller and the battery reminder as rows that are changed with
 * wheels. Values come from the snapshot: settingText turns them into the text of a row and columns
 * into its wheels. On confirming, the chosen indices go through change, which gives either the
 * fields to write or a text that refuses the choice. Controller settings are then written to the
 * device and the reminder is saved by a command of its own. The season adjustment is a link in the
 * main list and has its rows on a separate page.
 */
import { useTx } from '../../../i18n'
import { deviceSettingRows } from '../../../irrigation'
import { CardSection, Row, ViewOnlyNotice } from '../../../ui'
import { useAppNavigation } from '../../navigation'
import { mayReadController, OfflineNotice, useTidroDevice } from '../device'
import { MiniButton } from '../kit'
import { batterySettings } from './battery-settings'
import { type DeviceSetting, seasonMode, seasonValues, settingText, wheelSettings } from './device-settings'
import { HelpColumn } from './help-column'
import { SeasonEffectNotice } from './season-effect-notice'
import { SettingRow } from './setting-row'

/** With `seasonOnly` only the season adjustment, for its own page. */
export const TidroSettingsFields = ({ seasonOnly = false }: { seasonOnly?: boolean }) =>
  seasonOnly ? (
    <SeasonSettings />
  ) : (
    <>
      <DeviceSettings />
      <BatterySettings />
    </>
  )

function DeviceSettings() {
  const t = useTx()
  const capabilities = useTidroDevice((device) => device.capabilities)
  const settings = wheelSettings()
  // A row that has no entry in settings is drawn as SeasonRow below. Any row kept by this filter
  // must therefore either have an entry or be the season adjustment.
  const rows = deviceSettingRows(capabilities).filter((row) => row !== 'nickname')
  // Asked once for the whole list: a single setting with help makes isNeeded true for every row,
  // including those without help.
  const hasHelp = rows.some((row) => settings[row]?.help)
  return (
    <CardSection title={t('tidro.deviceSettings')} end={<ReadButton />}>
      {rows.map((row) => {
        const setting = settings[row]
        return (
          <HelpColumn key={row} title={setting?.title} help={setting?.help} isNeeded={hasHelp}>
            {setting ? <DeviceSettingRow setting={setting} /> : <SeasonRow />}
          </HelpColumn>
        )
      })}
    </CardSection>
  )
}

function ReadButton() {
  const t = useTx()
  // Reading back depends on mayReadController and not on canEdit, unlike the writing rows below.
  const canRead = useTidroDevice((device) => mayReadController(device) && !device.busy)
  const onReadSettings = useTidroDevice((device) => device.onReadSettings)
  return <MiniButton label={t('tidro.settings.readback')} disabled={!canRead} onPress={onReadSettings} />
}

function SeasonRow() {
  const t = useTx()
  const navigation = useAppNavigation()
  const deviceId = useTidroDevice((device) => device.deviceId)
  // Shows the mode alone; the percentages are found on the page that the row opens.
  const value = useTidroDevice(({ snapshot }) => settingText(snapshot?.settings ?? null, seasonMode()))
  return (
    <Row
      title={t('tidro.editor.seasonAdj')}
      value={value}
      onPress={() => navigation.navigate('IrrigationSeasonSettings', { deviceId })}
    />
  )
}

function SeasonSettings() {
  const t = useTx()
  const settings = useTidroDevice(({ snapshot }) => snapshot?.settings ?? null)
  const canEdit = useTidroDevice((device) => device.canEdit)
  // The mode comes first because it decides what follows: twelve months when adjusting by month,
  // one common value otherwise, and nothing while the controller has not confirmed its mode.
  return (
    <>
      {!canEdit && <ViewOnlyNotice />}
      <OfflineNotice body={t('tidro.connectFirst')} />
      <SeasonEffectNotice />
      <CardSection>
        {[seasonMode(), ...seasonValues(settings)].map((setting) => (
          <DeviceSettingRow key={setting.title} setting={setting} />
        ))}
      </CardSection>
    </>
  )
}

function DeviceSettingRow({ setting }: { setting: DeviceSetting }) {
  const settings = useTidroDevice(({ snapshot }) => snapshot?.settings ?? null)
  const canChange = useTidroDevice((device) => device.connected && device.canEdit)
  const busy = useTidroDevice((device) => device.busy)
  const onWriteSettings = useTidroDevice((device) => device.onWriteSettings)

  // Checks the conditions again on confirming, since the connection, the rights or the busy state
  // may have changed while the wheels were open. Gives false when nothing may be written, a text
  // when the choice is refused, and otherwise the result of the write. For the cycle setting, 0
  // min 4 s comes back as a text, while 0 min 5 s is written as 5 seconds.
  function write(indices: number[]) {
    if (!canChange || busy || !settings) return false
    const change = setting.change(indices, settings)
    return typeof change === 'string' ? change : onWriteSettings(change)
  }

  // The wheels need the current settings for their starting position, so without a snapshot there
  // are no columns, even for someone who may edit.
  return (
    <SettingRow
      title={setting.title}
      value={settingText(settings, setting)}
      columns={canChange && settings ? setting.columns(settings) : null}
      busy={busy}
      onConfirm={write}
    />
  )
}

function BatterySettings() {
  const t = useTx()
  const reminder = useTidroDevice((device) => device.batteryReminder)
  const canEdit = useTidroDevice((device) => device.canEdit)
  const busy = useTidroDevice((device) => device.busy)
  const onSaveBatteryReminder = useTidroDevice((device) => device.onSaveBatteryReminder)
  // Unlike the controller settings, the reminder asks for no connection, only for the right to
  // edit and a device that isn't busy.
  return (
    <CardSection title={t('tidro.settings.batteryReminder')}>
      {batterySettings(reminder).map(({ title, text, note, columns, change }) => (
        <SettingRow
          key={title}
          title={title}
          value={text}
          subtitle={note?.text}
          isUrgent={note?.status === 'expired'}
          columns={canEdit ? columns : null}
          busy={busy}
          onConfirm={(indices) => {
            // The change is worked out before the conditions are checked, but it goes no further
            // than this function unless they hold. As in write above, the row receives false, a
            // refusal text or the result of saving.
            const changed = change(indices)
            return (
              canEdit && !busy && (typeof changed === 'string' ? changed : onSaveBatteryReminder(changed))
            )
          }}
        />
      ))}
    </CardSection>
  )
}
